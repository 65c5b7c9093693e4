import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { folded, sortItems } from '../../services/lists/lists';
import type { EntryRow } from '../list/rows/rows';
import type { Found, RegisterSearch } from '../register/register-search.component';

/** Rooms with the names of where they are; the building is that of the floor. */
const rooms = qb
  .selectFrom('vrk_raumbuch as raum')
  .leftJoin('vrk_raumbuch as etage', 'etage.id', 'raum.geschoss')
  .leftJoin('vrk_raumbuch_gebaeude as gebaeude', 'gebaeude.id', 'etage.gebaeude')
  .select(['raum.id', 'raum.online_id', 'raum.bezeichnung'])
  .select(['etage.id as etage_id', 'etage.bezeichnung as etagename'])
  .select(['gebaeude.id as geb_id', 'gebaeude.bezeichnung as gebaeudename'])
  .where('raum.geschoss', '>', 0)
  .where('raum.archiviert', '=', 0);

/** The rooms that were changed on this device. */
export async function changedRaeume(db: Db): Promise<EntryRow[]> {
  const { rows } = await db.query(
    rooms
      .leftJoin('vrk_objekte as objekt', 'objekt.id', 'raum.objekt_id')
      .select('objekt.kurzname as objektname')
      .where('raum.in_bearbeitung', '=', 1),
  );
  return sortItems(rows, 'bezeichnung', true).map((room) => {
    const place = [room.gebaeudename, room.etagename].filter(Boolean).join(' - ');
    return entry(room, [{ text: room.objektname }, { text: place }]);
  });
}

/** Those on the device that match, below their buildings and floors. */
export async function findRaeume(
  db: Db,
  { objekt_id, geb_id, name }: RegisterSearch,
): Promise<Found> {
  const { rows } = await db.query(
    rooms
      .select('raum.in_bearbeitung')
      .where('etage.archiviert', '=', 0)
      .where('gebaeude.objekt_id', '=', objekt_id)
      .$if(geb_id > 0, (query) => query.where('gebaeude.id', '=', geb_id))
      .orderBy('gebaeude.bezeichnung')
      .orderBy('gebaeude.id')
      .orderBy('etage.bezeichnung')
      .orderBy('etage.id')
      .orderBy('raum.bezeichnung'),
  );
  const found: EntryRow[] = [];
  let changed = 0;
  let gebaeude: number | null = 0;
  let etage: number | null = 0;
  for (const room of rows) {
    // SQLite takes "Ü" and "ü" for different letters.
    if (!folded(room.bezeichnung).includes(folded(name.trim()))) continue;
    if (room.in_bearbeitung) {
      changed++;
      continue;
    }
    if (room.geb_id !== gebaeude) found.push(heading('gebaeude', room.gebaeudename));
    if (room.etage_id !== etage) found.push(heading('etage', room.etagename));
    ({ geb_id: gebaeude, etage_id: etage } = room);
    found.push(entry(room));
  }
  return { rows: found, changed };
}

function entry(
  { id, online_id, bezeichnung }: { id: number; online_id: number; bezeichnung: string },
  lines: EntryRow['lines'] = [],
): EntryRow {
  return { id, online_id, title: bezeichnung, lines, selected: false };
}

function heading(kind: 'gebaeude' | 'etage', name: string | null): EntryRow {
  return { ...entry({ id: 0, online_id: 0, bezeichnung: name ?? '' }), heading: kind };
}
