import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { DownloadSearch, type Found } from './download-search';

it('keeps what was ticked in the list when the next search finds something else', async () => {
  const server = await signedIn();
  const told = listening();
  const row = (id: number, parts?: number[]): Found => {
    return { id, parts, title: `${id}`, list: parts ? 1 : 0, selected: false };
  };
  let found = [row(1), row(2), row(7, [1]), row(7, [2])];
  const search = TestBed.runInInjectionContext(
    () =>
      new DownloadSearch({
        ...{ titel: '', empty: 'nichts', lists: ['', ''], fields: [], filter: signal({}) },
        find: async () => found,
        fetch: () => Promise.reject(new Error()),
      }),
  );
  const rows = () => search.rows().map(({ id, parts = [], selected }) => [id, ...parts, selected]);
  await search.find();
  for (const i of [0, 3]) search.rows()[i].selected = true;

  found = [row(3), row(7, [1]), row(7, [2])];
  await search.find();
  expect(rows()).toEqual([
    [1, true],
    [3, false],
    [7, 1, false],
    [7, 2, true],
  ]);
  found = [];
  await search.find();
  expect([rows(), told]).toEqual([
    [
      [1, true],
      [7, 2, true],
    ],
    ['nichts'],
  ]);
  search.close();
  expect(rows()).toEqual([]);
  await server.close();
});
