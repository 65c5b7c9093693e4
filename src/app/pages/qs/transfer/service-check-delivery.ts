import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../../services/db/db.service';
import { putRecords, type ReplyList, replyList } from '../../../services/db/reply-list';
import { qb } from '../../../services/db/statements';
import { notePhotosThere } from '../../../services/evaluation/answers/photos-there';
import { SERVICE_CHECK } from '../../../services/records/evaluations';
import type { Server } from '../../../services/server/call';
import type { Delivery } from '../../../services/transfer/download/delivery';
import type { Take, Wanted } from '../../../services/transfer/download/taking';
import { noteFetched } from '../../../services/transfer/evaluations/as-fetched';
import { clashingCopies, makeRoom } from '../../../services/transfer/evaluations/copies';
import {
  ANSWER,
  measureDelivery,
  numbersIn,
  recordsOf,
  type ReplyRecords,
  storeFound,
} from '../../../services/transfer/evaluations/reply-records';
import { unknownInChecks } from '../../../services/transfer/evaluations/unknown';
import { putRatings } from './service-check-ratings';

/** Packages of service checks. Lists without entries may be missing, here and in a package. */
export interface ServiceChecks {
  readonly measure_cat?: ReplyRecords;
  readonly pakete?: readonly Package[] | null;
}

interface Package {
  readonly id: number | string;
  readonly name: string | null;
  /** The ids of its checks. */
  readonly qs: string | null;
  readonly audits?: ReplyRecords;
  readonly mn?: ReplyRecords;
  readonly mnspez?: ReplyRecords;
}

const CATALOGUE = replyList('measure_cat', 'vrk_massnahmen_katalog', 'id cat_id text stamm');
const PACKAGES = replyList('pakete', 'vrk_pakete', 'id name objekt_id info qs');
const CHECK_LIST = SERVICE_CHECK.checks.replyList('audits', { online_id: 'id' });

/**
 * What lies beside the packages, with the entry that names the check. Answers get ids of this device:
 * nobody asks for the server's, which may be taken here.
 */
const BESIDE = [
  ['auditid', SERVICE_CHECK.answers.replyList('a_q', ANSWER)],
  ['auditid', SERVICE_CHECK.ofQuestionnaire.replyList('a_qfk', ANSWER)],
  ['aid', SERVICE_CHECK.ofDuplicates.replyList('a_qdup', ANSWER)],
  ['aid', SERVICE_CHECK.duplicates.replyList('a_qdupkat', { mncount: { empty: 0 } })],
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

/** One without checks is of no use. */
const packagesIn = (parts: readonly ServiceChecks[]) =>
  parts.flatMap(({ pakete }) => pakete ?? []).filter(({ qs, audits }) => qs && audits?.length);

const checksIn = (packages: readonly Package[]) => packages.flatMap(({ audits }) => audits ?? []);

export function serviceCheckDelivery(parts: readonly ServiceChecks[]): Delivery {
  const packages = packagesIn(parts);
  const came = numbersIn(checksIn(packages), 'id');
  return {
    clashes: (db) => clashingCopies(db, 'servicecheck', came),
    replacesAll: true,
    async store(tx, stay) {
      const { fresh, asSent, removeFiles } = await makeRoom(tx, 'servicecheck', came, stay);
      await store(tx, parts, fresh);
      await notePhotosThere(tx, [...fresh]);
      await noteFetched(tx, 'servicecheck', asSent);
      const unknown = await unknownInChecks(tx, 'servicecheck', [...fresh]);
      return { count: packages.length, pictures: [], removeFiles, unknown };
    },
  };
}

async function store(
  tx: Db,
  parts: readonly ServiceChecks[],
  fresh: ReadonlySet<number>,
): Promise<void> {
  const packages = packagesIn(parts);
  const used = packages.filter(({ audits }) => recordsOf(fresh, audits, 'id').length);
  const checks = used.flatMap(({ id, audits }) =>
    recordsOf(fresh, audits, 'id').map((check) => ({ ...check, pakete_id: id, quest_first: '[]' })),
  );
  await tx.querybatch([
    putRecords(PACKAGES, used as unknown as readonly Entries[]),
    putRecords(CHECK_LIST, checks),
    ...BESIDE.map(([check, list]) =>
      putRecords(list, recordsOf(fresh, recordsIn(parts, list), check)),
    ),
    ...putRatings(fresh, (list) => recordsIn(packages, list)),
  ]);
  const measures = packages.flatMap(({ mn }) => mn ?? []);
  const values = packages.flatMap(({ mnspez }) => mnspez ?? []);
  await storeFound(tx, measureDelivery(recordsOf(fresh, measures, 'aid'), values));
}

function recordsIn(holders: readonly object[], { insert }: ReplyList): readonly Entries[] {
  return holders.flatMap(
    (each) => (each as Readonly<Record<string, ReplyRecords>>)[insert.list] ?? [],
  );
}
