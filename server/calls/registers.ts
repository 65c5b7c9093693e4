import { type CallRequest, idList } from './call.ts';
import { FIELD_VALUES, PLACES, rowsOf } from './lists.ts';

/** The form of one record is told less than the download of many. */
const LEFT_OUT = ['kostenstelle', 'standardbezeichnung', 'spez2'];

type Rows = readonly Readonly<Record<string, unknown>>[];

const forForm = (rows: Rows) =>
  rows.map((row) =>
    Object.fromEntries(Object.entries(row).filter(([name]) => !LEFT_OUT.includes(name))),
  );

/** Says of each record whether somebody else holds its lock. */
function withLocks(
  { store, account }: CallRequest,
  kind: string,
  rows: Rows,
): Record<string, unknown>[] {
  const held = store.all<{ record_id: number }>(
    'SELECT record_id FROM server_locks WHERE kind = ? AND user_id <> ?',
    kind,
    account.id,
  );
  const ids = new Set(held.map(({ record_id }) => record_id));
  return forForm(rows).map((row) => ({
    ...row,
    in_bearbeitung: ids.has(Number(row['id'])) ? 1 : 0,
  }));
}

export const registers = {
  /** Installations with their components and the values of their fields. */
  loadAnlageData(request: CallRequest) {
    const { store, data, note } = request;
    const ids = idList(data['data']);
    note(`installation ${ids.join(', ')}`);
    const teile = rowsOf(store, PLACES.teile, 'anlage_id', ids);
    return {
      // whether it is archived isn't told either
      anlagen: withLocks(request, 'anlagen', rowsOf(store, PLACES.anlagen, 'id', ids)).map(
        ({ archiviert: _, ...row }) => row,
      ),
      speza: rowsOf(store, FIELD_VALUES.speza, 'target_id', ids),
      teile: forForm(teile),
      spezr: rowsOf(
        store,
        FIELD_VALUES.spezb,
        'target_id',
        teile.map(({ id }) => Number(id)),
      ),
    };
  },

  loadRaeumeData(request: CallRequest) {
    const { store, data, note } = request;
    const ids = idList(data['data']);
    note(`room ${ids.join(', ')}`);
    return {
      raeume: withLocks(request, 'raeume', rowsOf(store, PLACES.raum, 'id', ids)),
      spezr: rowsOf(store, FIELD_VALUES.spezr, 'target_id', ids),
    };
  },
};
