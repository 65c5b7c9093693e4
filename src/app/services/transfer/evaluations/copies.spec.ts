import { TestBed } from '@angular/core/testing';

import { evaluationTransfer } from '../../../../testing/evaluations';
import { A, addPhoto } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { Files } from '../../../platform/files';
import { type CheckRecord, CHECKS } from '../../evaluation/checks';
import { Server } from '../../server/call';
import { OverlaysService } from '../../tools/overlays.service';
import { DownloadRoad } from '../download-road.service';
import { fetchAssessments } from './assessment-delivery';
import { assessmentRequest } from './assessment-request';
import { fetchQuickChecks } from './quick-check-delivery';
import { quickCheckRequest } from './quick-check-request';
import { fetchServiceChecks } from './service-check-delivery';
import { serviceCheckRequest } from './service-check-request';

const KINDS = {
  quickcheck: {
    name: 'Hygiene Grundschule',
    fetch: fetchQuickChecks,
    upload: ['uploadQC', quickCheckRequest, 'checkq'],
  },
  servicecheck: {
    name: 'Unterhaltsreinigung Rathaus',
    fetch: fetchServiceChecks,
    upload: ['uploadqs', serviceCheckRequest, 'aq'],
  },
  assessment: {
    name: 'Räume Rathaus',
    fetch: fetchAssessments,
    upload: ['uploadZB', assessmentRequest, 'zbq'],
  },
} as const;

it.each(Object.keys(KINDS) as CheckRecord[])(
  'a %s that is here is replaced, unless it was changed here and the user wants to keep that',
  async (record) => {
    const { server, db, told } = await evaluationTransfer();
    const overlays = TestBed.inject(OverlaysService);
    const choose = vi.spyOn(overlays, 'choose').mockResolvedValue(0);
    const { name, fetch, upload } = KINDS[record];
    const { table, key, below, massnahmen, fragenbilder } = CHECKS[record];
    const rows = server.rows(table) as unknown as Record<string, unknown>[];
    const check = rows.find((row) => Object.values(row).includes(name))!;
    const id = check[key] as number;
    const download = () => {
      const ids = [Number(check['pakete_id'] ?? id)];
      return TestBed.inject(DownloadRoad).go((take) => fetch(TestBed.inject(Server), ids, take), 1);
    };
    const sql = async (text: string) =>
      (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
    const remarks = async () =>
      (await sql(`SELECT bemerkung FROM ${below[0].table} ORDER BY bemerkung`))
        .map(({ bemerkung }) => bemerkung)
        .filter((text) => `${text}`.endsWith('!'));
    /** Somebody else answers on the server what is here. */
    const colleague = async (bemerkung: string) => {
      const [func, request, list] = upload;
      const body = (await request(db, [id], '')) as Record<string, object[]>;
      const [first, ...others] = body[list];
      const changed = { ...body, [list]: [{ ...first, bemerkung }, ...others] };
      await TestBed.inject(Server).call(func, {}, { body: changed });
    };

    await download();
    await colleague('anders!');
    expect([await download(), await remarks()]).toEqual([true, ['anders!']]);
    expect(choose).not.toHaveBeenCalled();

    await colleague('neu!');
    const found = { aid: id, mn_art: massnahmen[0] };
    await insert(db, 'vrk_massnahmen', { ...found, id: A + 50, beschreibung: 'nur hier' });
    const files = TestBed.inject(Files);
    const [ofQuestion = 'zbmnbilder'] = fragenbilder;
    await addPhoto(db, files, ofQuestion as 'zbmnbilder', A + 50, { objekt_id: id });
    const mine = async () => [
      await remarks(),
      (await sql("SELECT 1 FROM vrk_massnahmen WHERE beschreibung = 'nur hier'")).length,
      (await sql('SELECT 1 FROM bilder_protokoll')).length,
    ];
    await download();
    expect(choose).toHaveBeenCalledExactlyOnceWith(
      expect.stringMatching(new RegExp(`dort geändert.* Fotos: ${name}$`)),
      'Bestätigung',
      ['meins behalten', 'ersetzen'],
    );
    expect(await mine()).toEqual([['anders!'], 1, 1]);

    choose.mockResolvedValue(1);
    await sql(`UPDATE ${table} SET online_id = -${id} WHERE ${key} = ${id}`);
    await download();
    expect(told).toEqual([expect.stringMatching(`nicht ganz hochgeladen.*: ${name}`)]);
    expect(await mine()).toEqual([['anders!'], 1, 1]);

    await sql(`UPDATE ${table} SET online_id = ${id} WHERE ${key} = ${id}`);
    await download();
    expect(await mine()).toEqual([['neu!'], 0, 0]);
    await server.close();
  },
);
