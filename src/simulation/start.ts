import {
  MEASURE_ORIGINS,
  type MeasureOrigin,
  type Origin,
} from '../app/services/evaluation/checks/measure-origins';
import { recordsIn, textsIn } from './book';
import { type KindName, kindOf } from './kinds';
import type { Simulation } from './simulation';

/** How many records of each kind others have made before; all places lie in one object. */
const COUNTS: Partial<Record<KindName, readonly [count: number, where?: string]>> = {
  stoerungen: [2],
  mangel: [2],
  ticket: [2],
  equipment: [3],
  energie: [3],
  objekte: [1, 'id = $object'],
  raeume: [4, 'objekt_id = $object AND geschoss > 0'],
  anlagen: [4, 'objekt_id = $object AND archiviert = 0'],
  teile: [4, `anlage_id IN (SELECT id FROM vrk_anlagen WHERE name GLOB '*r[0-9]*x*')`],
  quickcheck: [6],
  servicecheck: [6],
  zustandsbewertung: [6],
  // those of checks come along with these
  massnahmen: [99],
  akt: [99],
};

/** Before the account comes to the device some records of the server get names of the book. */
export function nameRecords(sim: Simulation): void {
  const { net, book } = sim;
  const [{ object }] = net.rows<{ object: number }>(
    `SELECT A.objekt_id AS object FROM vrk_anlagen A JOIN vrk_anlagen_teile T ON T.anlage_id = A.id
      GROUP BY 1 ORDER BY count(*) DESC, 1 LIMIT 1`,
  );
  for (const [kind, [count, where = 'true']] of Object.entries(COUNTS)) {
    const { table, key, name } = kindOf(kind);
    const which = where.replace('$object', `${object}`);
    const sql = `SELECT ${key} AS id FROM ${table} WHERE ${which} ORDER BY 1 LIMIT ${count}`;
    for (const { id } of net.rows<{ id: number }>(sql)) {
      const record = book.record(kind);
      if (kind === 'massnahmen') record.within = checkOf(sim, id);
      const text = book.write(record.nr, name, '', 'colleague');
      net.store.run(`UPDATE ${table} SET ${name} = ? WHERE ${key} = ?`, text, id);
    }
  }
  for (const kind of Object.keys(COUNTS))
    for (const { texts } of sim.there(kind)) book.lies(textsIn(texts), undefined, 'colleague');
  // nobody signs here
  for (const key of ['qsunterschrieffverpflichten', 'unterschrieffverpflichten'])
    net.store.run("UPDATE vrk_config SET value = '0' WHERE key = ?", key);
}

/** The check that a measure was found in. */
function checkOf({ net }: Simulation, id: number): number | undefined {
  const measure = 'SELECT mn_art, aid FROM vrk_massnahmen WHERE id = ?';
  const [{ mn_art, aid }] = net.rows<{ mn_art: MeasureOrigin; aid: number }>(measure, id);
  const { check }: Origin = MEASURE_ORIGINS[mn_art];
  if (!check) return undefined;
  const { table, key, name } = check;
  const sql = `SELECT ${name} AS name FROM ${table} WHERE ${key} = ?`;
  return net.rows<{ name: string }>(sql, aid).flatMap((row) => recordsIn(row.name))[0];
}
