import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import type { Row } from '../../db/schema';
import type { Query, Statement } from '../../db/statements';
import { ELEMENTS, type ModuleKind, recordFolder, type RecordPictures } from '../../elements/kinds';
import { withIds } from '../../elements/rows';
import { getSpez, inRequests, type SpezValue } from '../../elements/spez';
import { log } from '../../log';
import { keepArrived } from '../../meters/meters';
import { Pictures } from '../../pictures/pictures.service';
import { namesIn } from '../../pictures/record-pictures';
import { ServerConnection } from '../../server/connection';
import { SharedService } from '../../state/shared.service';
import { editedSince } from '../upload/edited';
import { evaluationsOf, type Held, heldByPlaces } from '../upload/holders';
import type { IdPair } from '../upload/id-pairs';
import { RecordPost } from '../upload/record-post.service';
import { inGonePlaces } from '../upload/unsent-places';
import { named, type UploadResults } from '../upload/upload-results';
import { putAway, setKnown } from './put-away';

type ModuleRow = Pick<Row<(typeof ELEMENTS)[ModuleKind]['table']>, 'id' | 'online_id'> & {
  /** Measures come without pictures. */
  readonly bilderliste?: string | null;
};

/** Records of a module and the request that they go up in. */
interface Upload<R extends ModuleRow> {
  readonly kind: ModuleKind;
  readonly func?: string;
  /** What the request calls the records. */
  readonly list: string;
  readonly entry: (row: R) => object;
  readonly bilder: readonly RecordPictures[];
  /** The folder kind of the pictures that came with a record from the server. */
  readonly copies?: (row: R) => RecordPictures;
  /** What the progress overlay says. */
  readonly text?: string;
  /** Finds those that go up with something else. */
  readonly later?: Statement;
  /** Settles what the request could harm, and yields what may go up. The results say why others stay. */
  readonly settle?: (ids: readonly number[], results: UploadResults) => Promise<readonly number[]>;
  /** Without it the upload fails with the names of what stays. */
  readonly results?: UploadResults;
}

/** Sends records of one module with the values of their fields, and puts away what is confirmed. */
@Injectable({ providedIn: 'root' })
export class ModulePost {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #pictures = inject(Pictures);
  readonly #post = inject(RecordPost);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);

  async send<R extends ModuleRow>(ids: readonly number[], upload: Upload<R>): Promise<IdPair[]> {
    // a request without any could still fail
    if (!ids.length) return [];
    return this.#post.inTurn(upload.results, (results) =>
      this.#upload(ids, { ...upload, results }),
    );
  }

  async #upload<R extends ModuleRow>(
    chosen: readonly number[],
    upload: Upload<R> & { results: UploadResults },
  ): Promise<IdPair[]> {
    const { kind, results } = upload;
    const ids = (await upload.settle?.(chosen, results)) ?? chosen;
    // what is settled to stay needs no connection, and nobody has to wait for one
    if (ids.some((id) => !results.isSettled(kind, id))) await this.#connection.checkConn();
    if (upload.text) this.#shared.textSubject.next(this.#translate.instant(upload.text));

    const all = await this.#db.query(withIds(kind, ids) as unknown as Query<R>);
    const waiting = await this.#waiting(ids, upload);
    const rows = all.rows.filter(({ id }) => !waiting.has(id) && !results.isSettled(kind, id));
    for (const row of all.rows) {
      const held = waiting.get(row.id);
      if (held) results.set(named(kind, row), held);
    }
    const pairs: IdPair[] = [];
    const sent = rows.map(({ id }) => id);
    for (const part of await inRequests(this.#db, kind, sent))
      pairs.push(
        ...(await this.#send(
          rows.filter(({ id }) => part.includes(id)),
          upload,
        )),
      );
    return pairs;
  }

  async #send<R extends ModuleRow>(
    rows: readonly R[],
    upload: Upload<R> & { results: UploadResults },
  ): Promise<IdPair[]> {
    const { kind, func = 'uploadmst', results } = upload;
    const spez = await getSpez(
      this.#db,
      kind,
      rows.map(({ id }) => id),
    );
    const list = (await this.#withoutGonePlaces(kind, rows)).map(upload.entry);
    const body = { [upload.list]: list, spez };
    let done: ReadonlySet<number> = new Set();
    const pairs = await this.#post.post({ func, body, kind, rows, results }, async (sent) => {
      done = await this.#putAway(upload, rows, spez, sent);
    });
    return pairs.filter(({ altID }) => done.has(altID));
  }

  /** Those that no later try helps before something else is on the server. */
  async #waiting<R extends ModuleRow>(
    ids: readonly number[],
    { kind, later }: Upload<R>,
  ): Promise<Held> {
    const held = new Map(
      await heldByPlaces(this.#db, ids, { table: ELEMENTS[kind].table, key: 'id' }),
    );
    if (!later || (kind !== 'mangel' && kind !== 'massnahmen')) return held;
    const { rows } = await this.#db.query<{ id: number }>(later);
    const evaluations = await evaluationsOf(this.#db, kind, ids);
    for (const { id } of rows)
      if (!held.has(id))
        held.set(id, { is: 'held', why: 'evaluationfirst', by: evaluations.get(id) });
    return held;
  }

  /** On the server, the id of a place that was deleted here could only be another one's. */
  async #withoutGonePlaces<R extends ModuleRow>(
    kind: ModuleKind,
    rows: readonly R[],
  ): Promise<R[]> {
    const ids = rows.map(({ id }) => id);
    const gone = await this.#db.query<{ id: number; fieldname: string }>(inGonePlaces(kind, ids));
    return rows.map((row) => {
      const fields = gone.rows.filter(({ id }) => id === row.id);
      return { ...row, ...Object.fromEntries(fields.map(({ fieldname }) => [fieldname, 0])) };
    });
  }

  async #putAway<R extends ModuleRow>(
    { kind, bilder, copies }: Upload<R>,
    rows: readonly R[],
    spez: readonly SpezValue[] | undefined,
    pairs: readonly IdPair[],
  ): Promise<ReadonlySet<number>> {
    const done = await this.#db.transaction(async (tx) => {
      const edited = await editedSince(tx, kind, rows, spez);
      const known = pairs.map(({ altID }) => altID);
      const ids = known.filter((id) => !edited.has(id));
      if (kind === 'energie') await keepArrived(tx, known);
      await tx.querybatch([...setKnown(kind, bilder, pairs), ...(await putAway(tx, kind, ids))]);
      return new Set(ids);
    });
    if (!copies) return done;
    // the server has these pictures: a copy that stays behind is no failure
    const files = rows
      .filter(({ id }) => done.has(id))
      .flatMap((row) =>
        namesIn(row.bilderliste ?? '').map((fname) => ({
          pfad: recordFolder(copies(row), row.id),
          fname,
        })),
      );
    await this.#pictures.delete(files).catch((error) => log('dellokaleImages', error));
    return done;
  }
}
