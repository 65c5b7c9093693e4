import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../../testing/database';
import { provideFiles } from '../../../../testing/files';
import { insert } from '../../../../testing/rows';
import { CategorySteps } from './category-steps';
import { ElementWalk } from './element-walk';

it('begins where the category of a chosen element is, and stays where the arrows lead', async () => {
  TestBed.configureTestingModule({ providers: [CategorySteps, ElementWalk, provideFiles()] });
  const db = testDatabase();
  const category = (id: number, level: number, ref: number) => ({ id, level, ref, pos: id });
  await insert(
    db,
    'vrk_categories',
    category(1, 1, 0),
    ...[410, 420].map((id) => category(id, 2, 1)),
    ...[411, 412].map((id) => category(id, 3, 410)),
    ...[421, 422, 423].map((id) => category(id, 3, 420)),
  );
  const steps = TestBed.inject(CategorySteps);
  await steps.open(db, [1, 410, 411, 412, 420, 421, 422], new Map());
  const asked = (own?: number, cat_last = '') => {
    steps.katref({ cat_last }, own);
    return ([2, 3] as const).map((level) => steps.lists[level]()[steps.index(level)]?.id);
  };

  expect(asked(422)).toEqual([420, 422]);
  // of two taps in a row the first element may still be read
  expect(asked(412)).toEqual([410, 412]);
  await steps.changekat(2, 410);
  expect(asked(422)).toEqual([410, 411]);
  await steps.changekat(3, 412);
  expect(asked(422)).toEqual([410, 412]);
  // the template lacks it, or the element does
  steps.restart();
  expect(asked(423)).toEqual([410, 411]);
  steps.restart();
  expect(asked(422, JSON.stringify([{ id: 412, level: 3 }]))).toEqual([410, 412]);
  // whoever moves on while the element loads is where he went
  steps.restart();
  await steps.changekat(3, 411);
  expect(asked(422)).toEqual([410, 411]);
});
