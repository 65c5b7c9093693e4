/*
 * Stores a new quick check and, if asked for, a random sample of rooms or installations, all in
 * one transaction. candidates reads what may be drawn, getrandom picks from it, and the ids go
 * into the check's row as JSON and to addHeaders, which stores a row for each. Template and
 * variant are copied into the check's row, not just referred to by id.
 */
import type { Db, DbService } from '../../../services/db/db.service';
import { insertMany, qb } from '../../../services/db/statements';
import { addHeaders } from '../../../services/evaluation/checks/headers';
import { categoryIds, readCategories } from '../../../services/evaluation/checks/selection';
import { converttoSQLiteDatetime, getlocalDate } from '../../../services/formats/dates';
import { getGebaeude } from '../../../services/places/groups';
import { getlastID } from '../../../services/server/ids';
import type { Template } from '../../evaluation/create/templates';
import { maxpointsOf, NUMBERS, type Variant } from '../../evaluation/create/variants';

const TABLE = 'vrk_raumbuch_quickcheck';
/**
 * Fills the time columns of a new check for which nothing has happened yet.
 */
const NEVER = '0000-00-00 00:00:00';

/** What is entered about a new check. */
export interface NewCheck {
  readonly objekt_id: number;
  /** Name of the object. */
  readonly objekt: string;
  readonly bezeichnung: string;
  readonly begleiter: string;
  readonly typ: 'raum' | 'anlage';
  readonly vertragshalter: number;
  readonly annahmezahl: number;
  readonly user_id: number;
  readonly bewertungohnenull: number;
}

interface Basis {
  readonly template: Template;
  readonly variant: Variant;
  /** How many elements are drawn; 0 takes them all. */
  readonly sample: number;
}

/** Stores the check with its random sample. Completes with its id and the size of the sample. */
export function createCheck(
  db: DbService,
  check: NewCheck,
  { template, variant, sample }: Basis,
): Promise<{ id: number; maxanzahl: number }> {
  // Each step has to use tx and not db. Then a failure while the headers are stored also undoes
  // the check, and the next try starts afresh.
  return db.transaction(async (tx) => {
    // Undefined means that no sample was asked for, an empty list that nothing could be drawn.
    // Both store no elements, but the first lists all buildings of the object and the second none.
    const drawn = sample > 0 ? getrandom(sample, await candidates(tx, check, template)) : undefined;
    const elements = drawn?.map(({ id }) => id) ?? [];
    const buildings = await getGebaeude(tx, check.objekt_id);
    // An element whose geb_id is null or 0 matches no building and adds none to the list.
    const used = new Set(drawn?.map(({ geb_id }) => geb_id));
    // fehler is 1 when the levels of the variant carry NUMBERS as their maximum, which means that
    // failures are counted instead of points.
    const row = {
      ...check,
      id: await getlastID(tx, TABLE),
      datum: converttoSQLiteDatetime(getlocalDate()),
      offline: 0,
      offline_time: NEVER,
      offline_user: 0,
      hide: 0,
      cat_first: template.data,
      quest_first: template.quest_first,
      variant: variant.id,
      template_id: template.id,
      checkbeendigung: NEVER,
      special: template.special,
      maxpoints: maxpointsOf(variant),
      stufen: variant.stufen_value,
      fehler: variant.stufen_maxpoints === NUMBERS ? 1 : 0,
      elemente: JSON.stringify(elements),
      gebaeude: JSON.stringify(drawn ? buildings.filter(({ id }) => used.has(id)) : buildings),
      maxanzahl: elements.length,
    };
    await tx.querybatch([insertMany(TABLE, [row])]);
    // Comes after the insert and takes the finished row, as the headers need the id of the check
    // and its categories.
    if (elements.length) await addHeaders(tx, row, elements);
    return { id: row.id, maxanzahl: row.maxanzahl };
  });
}

interface Candidate {
  readonly id: number;
  /** Its building. */
  readonly geb_id: number | null;
}

/** Only what has a category can be asked about; in a special check it has to be one of its own. */
async function candidates(
  tx: Db,
  { objekt_id, typ }: NewCheck,
  { special, data }: Template,
): Promise<Candidate[]> {
  // Floors and rooms share one table, and a room points to its floor by geschoss. The building
  // stands at the floor, hence the join; a room whose floor is gone stays in the list with geb_id
  // null. Installations hold their building themselves.
  const places =
    typ === 'raum'
      ? qb
          .selectFrom('vrk_raumbuch as E')
          .leftJoin('vrk_raumbuch as etage', 'etage.id', 'E.geschoss')
          .select(['E.id', 'E.tech_id', 'etage.gebaeude as geb_id'])
          .where('E.geschoss', '>', 0)
      : qb.selectFrom('vrk_anlagen as E').select(['E.id', 'E.tech_id', 'E.geb_id']);
  const { rows } = await tx.query(
    places
      .where('E.objekt_id', '=', objekt_id)
      .where('E.archiviert', '=', 0)
      .where('E.tech_id', '>', 0),
  );
  // Takes the categories on level 3 of the template. With 30 on level 3 and 31 on level 2,
  // elements of 30 stay and those of 31 drop out.
  if (!special) return rows;
  const categories = new Set(categoryIds(readCategories(data), 3));
  return rows.filter(({ tech_id }) => categories.has(tech_id));
}

/** So many of them by chance, or all when there are fewer. */
function getrandom<T>(ammounttoSelect: number, all: readonly T[]): T[] {
  // A copy, because each pick is removed from the list. That is what keeps an element from being
  // drawn twice, and it leaves the caller's list whole.
  const left = [...all];
  // Asking for 9 out of 3 gives 3; without this limit the picks from the emptied list would be
  // undefined.
  const count = Math.min(ammounttoSelect, left.length);
  return Array.from(
    { length: count },
    () => left.splice(Math.floor(Math.random() * left.length), 1)[0],
  );
}
