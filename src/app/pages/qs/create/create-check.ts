import type { Db, DbService } from '../../../services/db/db.service';
import { insertMany, qb } from '../../../services/db/statements';
import {
  converttoSQLiteDate,
  converttoSQLiteDatetime,
  getlocalDate,
} from '../../../services/formats/dates';
import { getlastID } from '../../../services/server/ids';
import { maxpointsOf, variantOf } from '../../evaluation/create/variants';

/** In place of a variant: questions are answered with yes or no. */
export const YES_NO = 'jein';

/** What is entered about a new check. Dates are as picked, ids 0 for none. */
export interface NewCheck {
  readonly admin: number;
  readonly name: string;
  readonly begleiter: string;
  readonly objekt_id: number;
  readonly vertragspartner: number;
  readonly auditart: number;
  /** The template. */
  readonly atemp: number;
  readonly variant: number | typeof YES_NO;
  /** The root categories of its ratings of rooms and of installations, where they are wanted. */
  readonly rb: number;
  readonly bb: number;
  readonly done: string;
  readonly bm_typ: number;
  readonly bm_user: number;
  readonly bm_festgelegt: string;
  readonly bm_gab: string;
  readonly bm_gbis: string;
  readonly bm_hoehe: string;
}

/** What the account has set for all checks. */
export interface Settings {
  readonly bewertungohnenull: number;
  /** The questionnaire of templates that have one. */
  readonly fragenkatalogvariant: number;
  readonly cat_lastfk: string;
  readonly quest_lastfk: string;
}

const DATES = ['done', 'bm_festgelegt', 'bm_gab', 'bm_gbis'] as const;

/** Stores the check with its package and the ratings that it is to have. Completes with its id. */
export function createCheck(db: DbService, check: NewCheck, settings: Settings): Promise<number> {
  return db.transaction(async (tx) => {
    const { name, objekt_id, rb, bb, atemp } = check;
    const id = await getlastID(tx, 'vrk_audits');
    const pakete_id = await getlastID(tx, 'vrk_pakete');
    const erstellt = converttoSQLiteDatetime(getlocalDate());
    const { fragenkatalog, ...template } = await templateOf(tx, atemp);
    const dates = DATES.map((column) => [column, converttoSQLiteDate(check[column])]);
    const row = {
      ...check,
      ...(Object.fromEntries(dates) as Pick<NewCheck, (typeof DATES)[number]>),
      ...template,
      ...(await scale(tx, check.variant)),
      ...(fragenkatalog > 0 ? await questionnaire(tx, settings) : NO_QUESTIONNAIRE),
      id,
      pakete_id,
      erstellt,
      bewertungohnenull: settings.bewertungohnenull,
      quest_hide: '[]',
      dupname: '[]',
    };
    const part = { audit_id: id, objekt_id, bezeichnung: name, datum: erstellt };
    await tx.querybatch([
      insertMany('vrk_audits', [row]),
      insertMany('vrk_pakete', [{ id: pakete_id, name, info: name, objekt_id, qs: `${id}` }]),
    ]);
    if (rb) {
      const rooms = { ...part, id: await getlastID(tx, 'vrk_raumbuch_bewertung') };
      await tx.querybatch([insertMany('vrk_raumbuch_bewertung', [rooms])]);
    }
    if (bb) {
      const units = { ...part, id: await getlastID(tx, 'vrk_anlagen_bewertungen'), typ: 'betrieb' };
      await tx.querybatch([insertMany('vrk_anlagen_bewertungen', [units])]);
    }
    return id;
  });
}

async function templateOf(tx: Db, id: number) {
  const { rows } = await tx.query(
    qb
      .selectFrom('vrk_audittemplate')
      .select(['data as cat_last', 'quest_first', 'quest_first as quest_last', 'fragenkatalog'])
      .select(['relevant', 'relevant_text', 'relevant_color'])
      .where('id', '=', id),
  );
  return rows[0];
}

async function scale(tx: Db, id: NewCheck['variant']) {
  const variant = id === YES_NO ? undefined : await variantOf(tx, id);
  if (!variant) return { jein: 1, variant: '0', stufen: '[]', maxpoints: 6 };
  const { stufen_value: stufen } = variant;
  return { jein: 0, variant: `${id}`, stufen, maxpoints: maxpointsOf(variant) };
}

const NO_QUESTIONNAIRE = {
  cat_lastfk: '[]',
  quest_lastfk: '[]',
  variantfk: 0,
  stufenfk: '[]',
  maxpointsfk: 0,
};

/** Without a scale nobody could answer it, so the check names none and its list doesn't offer it. */
async function questionnaire(
  tx: Db,
  { fragenkatalogvariant: variantfk, cat_lastfk, quest_lastfk }: Settings,
) {
  const lists = { ...NO_QUESTIONNAIRE, cat_lastfk, quest_lastfk };
  const variant = await variantOf(tx, variantfk);
  if (!variant) return lists;
  const { stufen_value: stufenfk } = variant;
  return { ...lists, variantfk, stufenfk, maxpointsfk: maxpointsOf(variant) };
}
