import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../../services/db/db.service';
import { putRecords, replyList } from '../../../services/db/reply-list';
import { qb } from '../../../services/db/statements';
import { notePhotosThere } from '../../../services/evaluation/answers/photos-there';
import { PLANT_RATING, ROOM_RATING, SERVICE_CHECK } from '../../../services/records/evaluations';
import { noteServer } from '../../../services/records/server-notes';
import type { Server } from '../../../services/server/call';
import type { Delivery } from '../../../services/transfer/download/delivery';
import type { Take, Wanted } from '../../../services/transfer/download/taking';
import { noteFetched } from '../../../services/transfer/evaluations/as-fetched';
import { clashingCopies, makeRoom } from '../../../services/transfer/evaluations/copies';
import {
  type CheckLists,
  listsIn,
  packagesIn,
  type ServiceChecks,
} from '../../../services/transfer/evaluations/packages';
import {
  ANSWER,
  measureDelivery,
  numbersIn,
  recordsOf,
  storeFound,
} from '../../../services/transfer/evaluations/reply-records';
import { unknownInChecks } from '../../../services/transfer/evaluations/unknown';

const none = { empty: 0 };

const CATALOGUE = replyList('measure_cat', 'vrk_massnahmen_katalog', 'id cat_id text stamm');
const PACKAGES = replyList('pakete', 'vrk_pakete', 'id name objekt_id info qs');
const CHECK_LIST = SERVICE_CHECK.checks.replyList('audits', { online_id: 'id' });

/**
 * What hangs on the checks, with the entry that names them. Answers get ids of this device: nobody asks for
 * the server's, which may be taken here.
 */
const BELOW = [
  ['auditid', SERVICE_CHECK.answers.replyList('a_q', ANSWER)],
  ['auditid', SERVICE_CHECK.ofQuestionnaire.replyList('a_qfk', ANSWER)],
  ['aid', SERVICE_CHECK.ofDuplicates.replyList('a_qdup', ANSWER)],
  ['aid', SERVICE_CHECK.duplicates.replyList('a_qdupkat', { mncount: none })],
  ['audit_id', ROOM_RATING.ratings.replyList('rb')],
  ['aid', ROOM_RATING.elements.replyList('rbb', { online_id: none })],
  [
    'aid',
    ROOM_RATING.answers.replyList('rbq', {
      // only uploads call it otherwise
      datum: 'datum',
      online_id: { from: ['id'], ...none },
      ...ANSWER,
    }),
  ],
  ['audit_id', PLANT_RATING.ratings.replyList('bb')],
  ['aid', PLANT_RATING.elements.replyList('bbb', { online_id: 'id' })],
  [
    'aid',
    PLANT_RATING.answers.replyList('bbq', { online_id: { from: ['id'], ...none }, ...ANSWER }),
  ],
] as const;

/**
 * Asks the server for packages of service checks, and for the catalogue of measures. Runs in
 * `DownloadRoad.go`.
 */
export async function fetchServiceChecks(
  server: Server,
  packageIds: readonly number[],
  take: Take,
): Promise<Delivery> {
  // only the packages themselves tell which checks are in them
  const offered = packagesIn(await askForPackages(server, packageIds));
  const wanted = offered.map(({ id, name, audits }) => ({
    id: Number(id),
    title: name ?? '',
    parts: numbersIn(audits, 'id'),
  }));
  const free = await take('qs', wanted, (packages) => lockPackages(server, idsOf(packages)));
  // somebody may have gone on answering until they were locked
  const parts = free.length ? await askForPackages(server, idsOf(free)) : [];
  const checks = serviceCheckDelivery(parts);
  return {
    ...checks,
    async store(tx, stay) {
      const catalogue = parts.at(0)?.measure_cat;
      if (catalogue) {
        const old = qb.deleteFrom('vrk_massnahmen_katalog');
        await tx.querybatch([old, putRecords(CATALOGUE, catalogue)]);
      }
      return checks.store(tx, stay);
    },
  };
}

async function askForPackages(
  server: Server,
  data: readonly number[],
): Promise<readonly ServiceChecks[]> {
  const reply = await server.call<unknown>('downloadPakete', {}, { body: { data } });
  // without any package there may be no list
  return Array.isArray(reply) ? (reply as ServiceChecks[]) : [];
}

const idsOf = (records: readonly Wanted[]) => records.map(({ id }) => id);

async function lockPackages(server: Server, data: readonly number[]): Promise<void> {
  const options = { body: { data }, noConnection: true, accepts: 'anything' } as const;
  await server.call('set_paketoffline', {}, options);
}

export function serviceCheckDelivery(parts: readonly ServiceChecks[]): Delivery {
  const lists = listsIn(parts);
  const came = numbersIn(lists.audits, 'id');
  return {
    clashes: (db) => clashingCopies(db, 'servicecheck', came),
    replacesAll: true,
    async store(tx, stay) {
      const { fresh, asSent, removeFiles } = await makeRoom(tx, 'servicecheck', came, stay);
      await store(tx, parts, lists, fresh);
      await notePhotosThere(tx, [...fresh]);
      await noteFetched(tx, 'servicecheck', asSent);
      // the others are on one device alone
      const ofActivities = lists.audits.filter(({ akt_id }) => Number(akt_id) > 0);
      const shared = numbersIn(ofActivities, 'id').filter((id) => fresh.has(id));
      await noteServer(tx, 'servicecheck', lists, new Map(shared.map((id) => [id, id])));
      const unknown = await unknownInChecks(tx, 'servicecheck', [...fresh]);
      return { count: packagesIn(parts).length, pictures: [], removeFiles, unknown };
    },
  };
}

async function store(
  tx: Db,
  parts: readonly ServiceChecks[],
  lists: CheckLists,
  fresh: ReadonlySet<number>,
): Promise<void> {
  const used = packagesIn(parts).filter(({ audits }) => recordsOf(fresh, audits, 'id').length);
  const checks = used.flatMap(({ id, audits }) =>
    recordsOf(fresh, audits, 'id').map((check) => ({ ...check, pakete_id: id, quest_first: '[]' })),
  );
  await tx.querybatch([
    putRecords(PACKAGES, used as unknown as readonly Entries[]),
    putRecords(CHECK_LIST, checks),
    ...BELOW.map(([check, list]) =>
      putRecords(list, recordsOf(fresh, lists[list.insert.list], check)),
    ),
  ]);
  const { mn, mnspez } = lists;
  await storeFound(tx, measureDelivery(recordsOf(fresh, mn, 'aid'), mnspez));
}
