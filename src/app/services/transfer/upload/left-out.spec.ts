import { TestBed } from '@angular/core/testing';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { evaluationTransfer } from '../../../../testing/evaluations';
import { wanted } from '../../../../testing/wanted';
import { fetchQuickChecks } from '../../../pages/qc/transfer/quick-check-delivery';
import { QuickCheckUpload } from '../../../pages/qc/transfer/quick-check-upload.service';
import { Prompts } from '../../screen/prompts.service';
import { Server } from '../../server/call';
import { Locks } from '../../server/locks';
import { DownloadRoad } from '../download/download-road.service';

let server: TrialServer;
let told: string[];
/** Three checks of this device. A colleague has got hold of the first one. */
let ids: number[];
let offered: (readonly string[])[];

beforeEach(async () => {
  ({ server, told } = await evaluationTransfer());
  const names = ['Hygiene Grundschule', 'Reinigung Rathaus', 'Glasreinigung Rathaus'];
  const checks = server.rows('vrk_raumbuch_quickcheck');
  ids = names.map((name) => checks.find(({ bezeichnung }) => bezeichnung === name)!.id);
  const api = TestBed.inject(Server);
  await TestBed.inject(DownloadRoad).take('qc', wanted(ids), () => fetchQuickChecks(api, ids));
  told.length = 0;

  const data1 = [ids[0]];
  await api.call('setAppNull', { typ: 'qc' }, { body: { data1 }, accepts: 'empty' });
  await (
    await colleague(server)
  )('blockMstIds', { data1 }, '&typ=qc');
  offered = [];
  vi.spyOn(TestBed.inject(Prompts), 'tick').mockImplementation(async (_, __, labels) => {
    offered.push(labels);
    return [];
  });
});
afterEach(() => server.close());

const HIS = /Bearbeitet gerade jemand anders: Check Hygiene Grundschule$/;
const UNKNOWN = /hat das nicht angenommen.*gelöscht: Check Hygiene Grundschule$/;

it.each<[string, RegExp, prepare?: () => unknown]>([
  ['is his, and nobody is asked to delete it', HIS],
  ['stays without a reason when none is told', UNKNOWN, () => fail()],
  ['isn’t called his by a server that names all locks', UNKNOWN, () => naming()],
])('what a colleague has taken over %s', async (_, text, prepare) => {
  prepare?.();
  await TestBed.inject(QuickCheckUpload).upload(ids.slice(0, 2));
  expect(told).toEqual([expect.stringMatching(text)]);
  expect(offered).toHaveLength(text === HIS ? 0 : 1);
});

const fail = () => server.fail('checkSperrung', { kind: 'errorBefore' });
const naming = () =>
  vi.spyOn(TestBed.inject(Locks), 'checkSperrung').mockImplementation(async (_, all) => [...all]);
