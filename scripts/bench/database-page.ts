import { DbService } from '../../src/app/services/db/db.service';
import type { NewRow } from '../../src/app/services/db/schema';
import { insertMany, qb } from '../../src/app/services/db/statements';
import type { ShareMeasure } from './measure';
import { call, startServices } from './services';

const installation = (id: number): NewRow<'vrk_anlagen'> => ({
  id,
  objekt_id: 1 + (id % 40),
  name: `Lüftungsanlage ${id}`,
  tech_id: 1 + (id % 300),
  geb_id: 1 + (id % 120),
  raum_id: 1 + (id % 5000),
  online_id: id,
  baujahr: 1980 + (id % 45),
  hersteller: 'Müller & Söhne',
  typ: `RLT-${id % 90}`,
  bemerkung: id % 3 ? '' : 'Filter gewechselt, Keilriemen beim nächsten Mal prüfen',
  barcode: `A-${100000 + id}`,
  jkosten: 120.5 + (id % 700),
  anzahl: 1,
});

const db = (await startServices()).get(DbService);

export async function run(): Promise<ShareMeasure[]> {
  const rows = Array.from({ length: 25000 }, (_, i) => installation(i + 1));
  const empty = () => db.query(qb.deleteFrom('vrk_anlagen'));
  await empty();
  const writeAlone = await call('writeAlone', insertMany('vrk_anlagen', rows));
  await empty();
  const write = await timed(() => db.querybatch([insertMany('vrk_anlagen', rows)]));

  const some = qb.selectFrom('vrk_anlagen').selectAll().limit(10000);
  const readAlone = await call('readAlone', 'SELECT * FROM vrk_anlagen LIMIT 10000');
  const read = await timed(() => db.query(some));

  return [
    { name: '25,000 inserts in one batch', ms: write, alone: writeAlone, bar: 1.3 },
    { name: '10,000 rows read into the page', ms: read, alone: readAlone, bar: 2.5 },
  ];
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
