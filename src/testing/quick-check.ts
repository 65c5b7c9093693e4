import type { Db } from '../app/services/db/db.service';
import type { NewRow } from '../app/services/db/schema';
import { insert } from './rows';

/** The check that `insertQuickCheck` makes. */
export const QC = 8;

/**
 * A quick check of three rooms, 1 and 2 of category 30, 3 of category 31, and of two installations.
 * It asks 5 and 7 about category 30, and 9 about category 31; 6 could take the place of 5 or 7. The
 * numbers of buildings, floors and rooms overlap.
 */
export async function insertQuickCheck(
  db: Db,
  given: Partial<NewRow<'vrk_raumbuch_quickcheck'>> = {},
): Promise<void> {
  const objekt_id = 3;
  await insert(
    db,
    'vrk_categories',
    { id: 1, level: 1, name: 'Alles', pos: 1 },
    { id: 20, level: 2, ref: 1, name: 'Büroarbeit', pos: 1 },
    { id: 30, level: 3, ref: 20, name: 'Büro', pos: 1 },
    { id: 31, level: 3, ref: 20, name: 'Besprechung', pos: 2 },
  );
  const question = (id: number, ref: number) => ({ id, ref, pos: id, name: `Frage ${id}` });
  const questions = [question(5, 30), question(6, 30), question(7, 30), question(9, 31)];
  await insert(db, 'vrk_questions', ...questions);
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 1, objekt_id, bezeichnung: 'Altbau' },
    { id: 2, objekt_id, bezeichnung: 'Neubau' },
  );
  const room = (id: number, geschoss: number, tech_id: number) => ({
    id,
    objekt_id,
    geschoss,
    tech_id,
    bezeichnung: `Raum ${id}`,
  });
  await insert(
    db,
    'vrk_raumbuch',
    room(1, 11, 30),
    room(2, 11, 30),
    room(3, 12, 31),
    { id: 11, objekt_id, gebaeude: 1, bezeichnung: 'EG' },
    { id: 12, objekt_id, gebaeude: 2, bezeichnung: 'OG' },
  );
  await insert(
    db,
    'vrk_anlagen',
    { id: 1, objekt_id, geb_id: 1, tech_id: 30, name: 'Kessel' },
    { id: 2, objekt_id, geb_id: 0, tech_id: 30, name: 'Pumpe' },
  );
  const level = (id: number | string, level: number, fragen = 0) => ({ id, level, fragen });
  await insert(db, 'vrk_raumbuch_quickcheck', {
    id: QC,
    objekt_id,
    bezeichnung: 'Rundgang',
    typ: 'raum',
    special: 1,
    stufen: JSON.stringify(['red', 'orange', 'green']),
    cat_first: JSON.stringify([level(1, 1), level('20', 2), level('30', 3, 2), level(31, 3, 1)]),
    quest_first: JSON.stringify({ 1: [{ id: '5' }, { id: 7 }, { id: 9 }] }),
    ...given,
  });
}
