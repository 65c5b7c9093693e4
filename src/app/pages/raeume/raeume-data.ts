/*
 * Reads rooms for the register in two ways, from one shared query that leaves out floors and
 * archived rows. One list has the rooms changed on this device, each with its object and place as
 * text. The other has the search results, where heading rows for buildings and floors are put
 * between the sorted rooms; changed rooms are only counted there.
 */
import type { OrderByItemBuilder } from 'kysely';

import type { Db } from '../../services/db/db.service';
import { folded, sortItems } from '../../services/lists/lists';
import { placedRooms } from '../../services/places/placed-rooms';
import type { EntryRow } from '../list/rows/rows';
import type { Found, RegisterSearch } from '../register/register-search.component';

/**
 * A room has a `geschoss` above 0, which keeps out the floors in the same table. Kysely's builders
 * are immutable, so both functions can extend this one.
 */
const rooms = placedRooms
  .select(['raum.id', 'raum.online_id', 'raum.bezeichnung'])
  .select(['etage.id as etage_id', 'etage.bezeichnung as etagename'])
  .select(['gebaeude.id as geb_id', 'gebaeude.bezeichnung as gebaeudename'])
  .where('raum.geschoss', '>', 0)
  .where('raum.archiviert', '=', 0);

/** The rooms that were changed on this device. */
export async function changedRaeume(db: Db): Promise<EntryRow[]> {
  // A left join, so that a room stays in the list even if its object isn't on the device.
  const { rows } = await db.query(
    rooms
      .leftJoin('vrk_objekte as objekt', 'objekt.id', 'raum.objekt_id')
      .select('objekt.kurzname as objektname')
      .where('raum.in_bearbeitung', '=', 1),
  );
  return sortItems(rows, 'bezeichnung', true).map((room) => {
    // Missing names are dropped before joining: with neither building nor floor the text is empty,
    // not " - ".
    const place = [room.gebaeudename, room.etagename].filter(Boolean).join(' - ');
    return entry(room, [{ text: room.objektname }, { text: place }]);
  });
}

/**
 * SQLite sorts nulls first by default; this puts rooms without a building or floor below the
 * others.
 */
const last = (order: OrderByItemBuilder) => order.asc().nullsLast();

/**
 * Those on the device that match, below their buildings and floors. Others may have moved one to a floor that isn't
 * there: what `missing` says of it heads the room then.
 */
export async function findRaeume(
  db: Db,
  { objekt_id, geb_id, name }: RegisterSearch,
  missing: { readonly gebaeude?: string; readonly etage?: string } = {},
): Promise<Found> {
  // With a floor on the device, the object of the building decides and the floor must not be
  // archived. Without one, only the object that the room itself names is left to go by.
  const { rows } = await db.query(
    rooms
      .select('raum.in_bearbeitung')
      .where((row) =>
        row.or([
          row('etage.archiviert', '=', 0).and('gebaeude.objekt_id', '=', objekt_id),
          row('etage.id', 'is', null).and('raum.objekt_id', '=', objekt_id),
        ]),
      )
      .$if(geb_id > 0, (query) => query.where('gebaeude.id', '=', geb_id))
      .orderBy('gebaeude.bezeichnung', last)
      .orderBy('gebaeude.id', last)
      .orderBy('etage.bezeichnung', last)
      .orderBy('etage.id')
      .orderBy('raum.bezeichnung'),
  );
  const found: EntryRow[] = [];
  let changed = 0;
  // Starts at 0 and not at null, because null means a missing building: a first room without one
  // must still get its heading.
  let gebaeude: number | null = 0;
  let etage: number | null = 0;
  for (const room of rows) {
    // SQLite takes "Ü" and "ü" for different letters.
    if (!folded(room.bezeichnung).includes(folded(name.trim()))) continue;
    // Counted after the name filter, so the number covers only changed rooms that match the
    // search.
    if (room.in_bearbeitung) {
      changed++;
      continue;
    }
    const { geb_id: building, etage_id: floor } = room;
    if (building !== gebaeude)
      found.push(heading('gebaeude', building ? room.gebaeudename : missing.gebaeude));
    // A new building repeats the floor heading even if the floor compares equal, as with null
    // below two buildings in a row.
    if (building !== gebaeude || floor !== etage)
      found.push(heading('etage', floor ? room.etagename : missing.etage));
    [gebaeude, etage] = [building, floor];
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

/**
 * Headings have the id 0, as they stand for no record that could be opened.
 */
function heading(kind: 'gebaeude' | 'etage', name: string | null | undefined): EntryRow {
  return { ...entry({ id: 0, online_id: 0, bezeichnung: name ?? '' }), heading: kind };
}
