import type { Meter } from '../../services/meters/meters';
import { missingIn, moved } from './meter-place';

const AT = { objekt_id: 1, geb_id: 2, raum_id: 3, anlage_id: 0 } as Meter;
const UNIT = { ...AT, raum_id: 0, anlage_id: 4 };

it.each([
  ['another object', AT, 'raum', { objekt_id: 5 }, [5, 0, 0, 0], ['GENERAL.FM.building']],
  ['another building', AT, 'raum', { geb_id: 6 }, [1, 6, 0, 0], ['GENERAL.FM.room']],
  ['the object of another unit', UNIT, 'anlage', { objekt_id: 5 }, [5, 0, 0, 0], ['ANLAGEN.unit']],
  ['the object itself', AT, 'objekt', {}, [1, 2, 0, 0], []],
  ['a unit elsewhere', UNIT, 'anlage', { anlage_id: 7, geb_id: 6 }, [1, 6, 0, 7], []],
  ['another room', AT, 'raum', { raum_id: 7 }, [1, 2, 7, 0], []],
  ['no object', AT, 'objekt', { objekt_id: 0 }, [0, 0, 0, 0], ['GENERAL.FM.object']],
] as const)('asks for what is missing at %s', (_, meter, typ, to, place, missing) => {
  const at = moved(meter, typ, to);
  expect([at.objekt_id, at.geb_id, at.raum_id, at.anlage_id]).toEqual(place);
  expect(missingIn(at, typ)).toEqual(missing);
});
