import { type CallRequest, idList, RawReply, statusOnly } from './call.ts';
import { asText, list } from './lists.ts';
import { FREE, lockFor } from './locks.ts';
import { checksIn, packageOf } from './packages.ts';

const FOUND = list('vrk_pakete', ['name', 'info'], {
  ...asText('id'),
  objekt: '(SELECT O.kurzname FROM vrk_objekte O WHERE O.id = objekt_id)',
});

/** Packages with checks of which a colleague has none. */
const FREE_PACKAGE = `qs <> '' AND id NOT IN (SELECT pakete_id FROM vrk_audits WHERE NOT (${FREE}))`;

/** Every lock is that of somebody else, then. */
const NOBODY = 0;

const CATALOGUE = list('vrk_massnahmen_katalog', ['id', 'text', 'stamm'], asText('cat_id'));

export const serviceChecks = {
  /**
   * What no device has taken, not even another one of this user. Checks of activities come with their
   * activity. Without any package there is no list.
   */
  loadPaketeListe({ store, note }: CallRequest) {
    const paket = store.all(
      `${FOUND.select} WHERE ${FREE_PACKAGE}
         AND id IN (SELECT pakete_id FROM vrk_audits WHERE NOT akt_id) ORDER BY name`,
      'qs',
      NOBODY,
    );
    note(`${paket.length} packages`);
    return paket.length ? { paket } : {};
  },

  /** Each package for itself, and with each the whole catalogue of measures. */
  downloadPakete({ store, account, data, note }: CallRequest) {
    const free = store.all<{ id: number }>(
      `SELECT id FROM vrk_pakete WHERE ${FREE_PACKAGE} AND id IN (SELECT value FROM json_each(?))`,
      'qs',
      account.id,
      idList(data['data']),
    );
    note(`packages ${free.map(({ id }) => id).join(', ')}`);
    const measure_cat = store.all(CATALOGUE.select);
    return free.map(({ id }) => ({ measure_cat, ...packageOf(store, id) }));
  },

  /** Checks are released one by one, so they are locked so too. */
  set_paketoffline: statusOnly((request) => {
    const { store, data, note } = request;
    const packages = idList(data['data']);
    const checks = packages.flatMap((id) => checksIn(store, id));
    lockFor(request, 'qs', checks);
    note(`packages ${packages.join(', ')} with checks ${checks.join(', ')} locked`);
    return new RawReply('', 'text/html; charset=utf-8');
  }),

  /** Nobody gets mail from this server. */
  generateQSAuswEmail: statusOnly(({ note }) => {
    note('report asked for');
    return new RawReply('Bericht wird erstellt', 'text/html; charset=utf-8');
  }),
};
