import { loadQC, specialCheck } from '../../src/app/pages/qc/qc-check';
import { makeAnswers } from '../../src/app/services/evaluation/answers/answers';
import {
  countedTree,
  countsOf,
  elementsIn,
  readElement,
} from '../../src/app/services/evaluation/walk/element-check';
import { insert } from '../../src/testing/rows';
import { db, holdAccount, store } from './account-page';
import { aloneForAll } from './recorded';

const ELEMENTS = 500;
const QUESTIONS = 40;
const CHECK = 1_000_000;
const CATEGORY = 900_000;
/** Above all that the account has. */
const FIRST = 500_000;

/** Makes this address a device with a quick check of 500 rooms, all of which have 40 answers. */
export async function prepare(url: string): Promise<void> {
  await holdAccount(url);
  const objekt_id = 900;
  const ids = Array.from({ length: ELEMENTS }, (_, i) => FIRST + i);
  const questions = Array.from({ length: QUESTIONS }, (_, i) => ({
    id: FIRST + i,
    ref: CATEGORY,
    pos: i,
    name: `Frage ${i + 1}: Sind die Oberflächen frei von Staub und Griffspuren?`,
  }));
  const quest_first = JSON.stringify({ 1: questions.map(({ id }) => ({ id })) });
  const cat_first = JSON.stringify([{ id: CATEGORY, level: 3, fragen: QUESTIONS }]);
  await insert(db, 'vrk_questions', ...questions);
  await insert(db, 'vrk_categories', { id: CATEGORY, level: 3, ref: 1, name: 'Büro' });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: FIRST, objekt_id, bezeichnung: 'Verwaltung' });
  const floors = Array.from({ length: 10 }, (_, i) => FIRST + ELEMENTS + i);
  await insert(
    db,
    'vrk_raumbuch',
    ...floors.map((id, i) => ({ id, objekt_id, gebaeude: FIRST, bezeichnung: `${i}. OG` })),
    ...ids.map((id, i) => ({
      id,
      objekt_id,
      geschoss: floors[i % floors.length],
      tech_id: CATEGORY,
      bezeichnung: `Büro ${1000 + i}`,
    })),
  );
  await insert(db, 'vrk_aktivitaeten', {
    akt_id: 900,
    akt_name: 'Jahresbegehung',
    akt_reftyp: 'qc',
    akt_ref: CHECK,
    qcspecial: 1,
  });
  await insert(db, 'vrk_raumbuch_quickcheck', {
    id: CHECK,
    objekt_id,
    bezeichnung: 'Jahresbegehung',
    typ: 'raum',
    special: 1,
    stufen: JSON.stringify(['#b00020', '#e65100', '#f9a825', '#2e7d32']),
    akt_id: 900,
    cat_first,
    quest_first,
  });
  const header = { quickcheck_id: CHECK, objekt_id, quest_hide: '[]' };
  await insert(
    db,
    'vrk_raumbuch_quickcheck_detail',
    ...ids.map((id) => ({
      ...header,
      id,
      raum_id: id,
      cat_last: cat_first,
      quest_last: quest_first,
    })),
  );
  const answer = { quickcheck_id: CHECK, objekt_id, tech_id: CATEGORY, jein: '' };
  await insert(
    db,
    'vrk_raumbuch_questions',
    ...ids.flatMap((raum_id) =>
      questions.map(({ id }) => ({
        ...answer,
        raum_id,
        quickcheckd_id: raum_id,
        quest_id: id,
        punkte: id % 3,
      })),
    ),
  );
  await store.set('lastqcraum', `${FIRST}`);
}

/** How long SQLite alone takes for opening the check at one of its rooms. */
export function alone(): Promise<number> {
  return aloneForAll(async (reader) => {
    const check = specialCheck((await loadQC(reader, CHECK))!, { nobuilding: '', nocategory: '' });
    const nodes = await countedTree(reader, check, await check.readTree(reader));
    const [room] = elementsIn(nodes);
    const { evaluated, fragen } = await readElement(reader, check, room);
    await countsOf(reader, check, room);
    await makeAnswers(reader, evaluated, fragen);
  });
}
