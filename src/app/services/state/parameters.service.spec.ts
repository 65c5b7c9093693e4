import { TestBed } from '@angular/core/testing';

import { ParametersService } from './parameters.service';

it('hands over exactly the last set of values, a microtask later', async () => {
  const params = TestBed.inject(ParametersService);
  expect(params.getParam('fromscanner')).toBe(0);

  params.setParams({ typ: 'akt', akt_id: 0 });
  expect(params.getParam('typ')).toBeUndefined();
  await null;
  expect([params.getParam('typ'), params.getParam('akt_id')]).toEqual(['akt', 0]);

  params.setParams({ objektid: 7 });
  await null;
  expect([params.getParam('objektid'), params.getParam('typ')]).toEqual([7, undefined]);

  await params.ParamsReset();
  expect(params.getParam('objektid')).toBeUndefined();
});
