import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { countByQuestion, countFound, FOUND } from './found';

const ROOM = { raum_id: 5 };

it.each<[string, Parameters<typeof countFound>[1], number]>([
  ['of a category, while its check is here', FOUND.getMnCount(8, 30, -1), 1],
  ['not without it', FOUND.getMnCount(9, 30, -1), 0],
  ['of a rating', FOUND.getMnCountBewertung(4, ROOM), 1],
  ['of a quick check with the same number', FOUND.getMnCountChecks(8, ROOM), 1],
  ['of an assessment, by category', FOUND.getMnCountzb(8, ROOM, 31), 0],
  ['of an element in a quick check', FOUND.getStoCountChecks(8, ROOM), 3],
  ['of an element', FOUND.getStoCountAlle(ROOM), 4],
  ['of the object alone', FOUND.getMglCountZb(8, { objekt_id: 3 }), 1],
  ['of a room in it', FOUND.getMglCountZb(8, ROOM), 1],
])('counts those %s', async (_, found, expected) => {
  const db = testDatabase();
  await insert(db, 'vrk_audits', { id: 8 });
  const ofCategory = { mn_art: 'ServiceCheck', stufe: 30, stufe_dup: -1 };
  await insert(
    db,
    'vrk_massnahmen',
    { ...ofCategory, aid: 8 },
    { ...ofCategory, aid: 9 },
    { ...ROOM, mn_art: 'Reinigung', aid: 8, bewertung_id: 4 },
    { ...ROOM, mn_art: 'QuickCheck', aid: 8, bewertung_id: 0 },
    { ...ROOM, mn_art: 'zb', aid: 8, stufe: 30, bewertung_id: 0 },
  );
  const fault = { ...ROOM, ref_id: 8 };
  await insert(db, 'vrk_stoerung', { ...fault, quest_id: 7 }, { ...fault, quest_id: 7 }, fault, {
    ...ROOM,
    akt_id: 8,
  });
  const defect = { objekt_id: 3, zb_id: 8 };
  await insert(db, 'vrk_mangel', defect, { ...defect, ...ROOM });

  expect(await countFound(db, found)).toBe(expected);
  expect(await countByQuestion(db, FOUND.getStoCountChecks(8, ROOM))).toEqual(
    new Map([
      [0, 1],
      [7, 2],
    ]),
  );
});
