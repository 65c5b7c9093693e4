import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { Files } from '../../platform/files';
import { FileUploader } from './uploader';

let server: TrialServer;
let path: string;
beforeEach(async () => {
  server = await signedIn();
  const files = TestBed.inject(Files);
  path = `${await files.dataFolder()}bkp_1.json`;
  await files.write(path, '{"ü":1}');
});
afterEach(() => server.close());

it('sends a file by its bare name, byte for byte', async () => {
  const sent: number[] = [];
  const onSent = (percent: number) => sent.push(percent);
  await TestBed.inject(FileUploader).send(path, 'uploaddatei', { kette: 'r_1_0_2_0' }, { onSent });
  const [photo] = server.photos();
  expect(photo).toMatchObject({ kette: 'r_1_0_2_0', name: 'bkp_1.json' });
  expect(new TextDecoder().decode(photo.content)).toBe('{"ü":1}');
  expect(sent.at(-1)).toBe(100);
});

it('takes a backup for sent only when the server itself has answered', async () => {
  const uploader = TestBed.inject(FileUploader);
  await uploader.uploaddirect(path);
  server.fail('uploadbackup', { kind: 'loginPage' });
  await expect(uploader.uploaddirect(path)).rejects.toThrow('nicht lesbar');
  server.fail('uploadbackup', { kind: 'unknownToken' });
  await expect(uploader.uploaddirect(path)).rejects.toThrow('Ihre Anmeldung ist abgelaufen');
  await expect(uploader.uploaddirect('missing.json')).rejects.toThrow();
});
