import type { TrialServer } from '../../server/server';
import type { DbService } from '../app/services/db/db.service';
import type { Row } from '../app/services/db/schema';
import { insertMany } from '../app/services/db/statements';

const TABLES = [
  'vrk_objekte',
  'vrk_raumbuch_gebaeude',
  'vrk_raumbuch',
  'vrk_anlagen',
  'vrk_anlagen_teile',
  'vrk_spezifikationen',
  'vrk_spezifikation_value_objekte',
  'vrk_spezifikation_value_geb',
  'vrk_spezifikation_value_raum',
  'vrk_spezifikation_value_anlagen',
  'vrk_spezifikation_value_bauteile',
] as const;

/** Puts the places of the server on the device, as a download of the account leaves them. */
export async function downloadPlaces(server: TrialServer, db: DbService): Promise<void> {
  for (const table of TABLES) {
    const rows = server.rows(table).map((row) => ({ ...row, online_id: row.id }));
    await db.querybatch([insertMany(table, rows as Row<typeof table>[])]);
  }
}

/** What evaluations and activities ask, as such a download brings it. */
export async function downloadQuestions(server: TrialServer, db: DbService): Promise<void> {
  for (const table of ['vrk_categories', 'vrk_questions'] as const)
    await db.querybatch([insertMany(table, server.rows(table) as Row<typeof table>[])]);
}

/** An installation of the server that has components. */
export function firstInstallation(server: TrialServer) {
  const teile = server.rows('vrk_anlagen_teile');
  const id = teile[0].anlage_id;
  return {
    anlage: server.rows('vrk_anlagen').find((each) => each.id === id)!,
    teile: teile.filter(({ anlage_id }) => anlage_id === id),
  };
}
