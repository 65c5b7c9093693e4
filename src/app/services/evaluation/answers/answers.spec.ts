import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../db/db.service';
import type { TableName } from '../../db/schema';
import { qb } from '../../db/statements';
import { type Evaluated, makeAnswers, picturesOf, saveAnswer } from './answers';
import { newFrage } from './question';

const asked = (...ids: number[]) => ids.map((id) => ({ id }));

let db: DbService;

beforeEach(() => {
  db = testDatabase();
});

const CHECK = { check: 8, katref: 30, objekt_id: 3 };
const CATEGORY = { ...CHECK, itemtyp: '', itemref: 0, itemkompref: -1 } as const;
const ROOM = { ...CHECK, itemtyp: 'raum_id', itemref: 64, itemkompref: 9 } as const;
const PLANT = { ...ROOM, itemtyp: 'anlage_id' } as const;

const EVALUATED = {
  qs: { ...CATEGORY, typ: 'qs' },
  duplicate: { ...CATEGORY, typ: 'qs', itemkompref: 12 },
  fk: { ...CATEGORY, typ: 'fk' },
  rb: { ...ROOM, typ: 'rb' },
  tb: { ...PLANT, typ: 'tb' },
  component: { ...ROOM, itemtyp: 'teil_id', typ: 'tb' },
  qc: { ...ROOM, typ: 'qc' },
  qcn: { ...PLANT, typ: 'qcn' },
  zb: { ...ROOM, typ: 'zb' },
  object: { ...ROOM, itemtyp: 'objekt_id', itemref: 3, typ: 'zb' },
} satisfies Record<string, Evaluated>;

type Columns = Record<string, unknown>;

async function rows(table: TableName): Promise<Columns[]> {
  const found = await db.query<Columns>(qb.selectFrom(table).selectAll());
  return found.rows;
}

const ofQuickcheck = { quickcheck_id: 8, quickcheckd_id: 9, objekt_id: 3, tech_id: 30 };
const ofAssessment = { zb_id: 8, zbd_id: 9, objekt_id: 3, tech_id: 30 };

const CASES: [keyof typeof EVALUATED, TableName, question: string, place: Columns][] = [
  ['qs', 'vrk_audit_questions', 'questid', { auditid: 8 }],
  ['duplicate', 'vrk_audit_questions_dup', 'qid', { aid: 8, kid: 30, komponente: 12 }],
  ['fk', 'vrk_audit_questionsfk', 'questid', { auditid: 8 }],
  ['rb', 'vrk_reinigung_questions', 'questid', { aid: 8, bewertung_id: 9, raum_id: 64 }],
  ['tb', 'vrk_betrieb_questions', 'questid', { aid: 8, anlage_id: 64, teil_id: 0 }],
  ['component', 'vrk_betrieb_questions', 'questid', { bewertung_id: 9, anlage_id: 0, teil_id: 64 }],
  ['qc', 'vrk_raumbuch_questions', 'quest_id', { ...ofQuickcheck, raum_id: 64, anlage_id: 0 }],
  ['qcn', 'vrk_raumbuch_questions', 'quest_id', { ...ofQuickcheck, raum_id: 0, anlage_id: 64 }],
  ['zb', 'vrk_zustandsbewertung_questions', 'quest_id', { ...ofAssessment, raum_id: 64 }],
  ['object', 'vrk_zustandsbewertung_questions', 'quest_id', { ...ofAssessment, raum_id: 0 }],
];

it.each(CASES)(
  '%s: blank answers are made once, and one is given',
  async (name, table, question, place) => {
    const evaluated = EVALUATED[name];
    const made = await Promise.all([1, 2].map(() => makeAnswers(db, evaluated, asked(5, 7))));
    expect(made).toEqual([true, false]);
    const blank = { ...place, jein: '', punkte: -1, bemerkung: '', bilder: 0 };
    expect(await rows(table)).toMatchObject([5, 7].map((id) => ({ ...blank, [question]: id })));

    const { itemkompref: komp } = evaluated;
    const answer = { jein: 'ja', punkte: 2, bemerkung: "Tür 'Nord'", bilder: 1 };
    await saveAnswer(db, evaluated, newFrage({ id: 7, name: '', ref: 30, komp, ...answer }));
    expect(await rows(table)).toMatchObject([blank, { ...place, ...answer }]);
    await expect(
      saveAnswer(db, evaluated, newFrage({ id: 6, name: '', ref: 30, komp })),
    ).rejects.toThrow();
  },
);

// The device has an answer to question 5; 5 and 7 are shown.
it.each<[keyof typeof EVALUATED, TableName, given: Columns, made: number[]]>([
  ['qs', 'vrk_audit_questions', { auditid: 8, questid: 5 }, [7]],
  ['duplicate', 'vrk_audit_questions_dup', { aid: 8, qid: 5, komponente: 12 }, [7]],
  ['duplicate', 'vrk_audit_questions_dup', { aid: 8, qid: 5, komponente: 13 }, [5, 7]],
  ['fk', 'vrk_audit_questionsfk', { auditid: 8, questid: 5 }, [7]],
  ['fk', 'vrk_audit_questionsfk', { auditid: 9, questid: 5 }, [5, 7]],
  ['rb', 'vrk_reinigung_questions', { aid: 8, bewertung_id: 9, raum_id: 64, questid: 5 }, [7]],
  // What the page shows is already the element's own choice.
  ['qc', 'vrk_raumbuch_questions', { quickcheck_id: 8, raum_id: 64, quest_id: 5 }, [7]],
  ['qcn', 'vrk_raumbuch_questions', { quickcheck_id: 8, anlage_id: 64, quest_id: 1 }, [5, 7]],
  // It may have come without its category.
  ['zb', 'vrk_zustandsbewertung_questions', { zb_id: 8, raum_id: 64, quest_id: 5 }, [7]],
  ['zb', 'vrk_zustandsbewertung_questions', { zb_id: 8, raum_id: 64, tech_id: 31 }, [5, 7]],
])(
  '%s: what a download left out of %s is made where it belongs',
  async (name, table, given, made) => {
    await insert(db, table, given);
    await makeAnswers(db, EVALUATED[name], asked(5, 7));
    const [, ...added] = await rows(table);
    expect(added.map(({ questid, quest_id, qid }) => questid ?? quest_id ?? qid)).toEqual(made);
  },
);

it('keeps a question hidden, and makes the row of a hidden one so', async () => {
  await makeAnswers(db, EVALUATED.qc, [{ id: 5, disabled: true }, { id: 7 }]);
  expect(await rows('vrk_raumbuch_questions')).toMatchObject([{ hide: 1 }, { hide: 0 }]);
  const frage = newFrage({ id: 5, name: '', ref: 30, komp: 9, disabled: true });
  await saveAnswer(db, EVALUATED.qc, frage);
  frage.id = 7;
  await saveAnswer(db, EVALUATED.qc, frage);
  expect(await rows('vrk_raumbuch_questions')).toMatchObject([{ hide: 1 }, { hide: 1 }]);
});

it.each<[keyof typeof EVALUATED, string | undefined, onlineid?: number]>([
  ['qs', 'fragenbilder', -1],
  ['duplicate', 'fragenbilder', 12],
  ['rb', 'fragenbilderrb', 9],
  ['component', 'fragenbilderbb', 9],
  ['qc', 'qcrbilder', 8],
  ['qcn', 'qcabilder', 8],
  ['zb', undefined],
])('%s: pictures of a question belong to %s', (name, pfad, onlineid) => {
  const evaluated = EVALUATED[name];
  const frage = newFrage({ id: 5, name: '', ref: 30, komp: evaluated.itemkompref });
  const owner = pfad && { pfad, id: 5, onlineid, objekt_id: 8, itemid: evaluated.itemref };
  expect(picturesOf(evaluated, frage)).toEqual(owner);
});
