import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { live } from '../../../services/state/live';
import { CategoriesComponent, type Kategorie, type KategorieStep } from './categories.component';

const list = (...names: string[]): Kategorie[] =>
  names.map((name, id) => live({ id, name, cls: 'rc', komp: 4 }));

it('steps inside its list and goes back to the place that the page names', async () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const fixture = TestBed.createComponent(CategoriesComponent);
  const box = fixture.nativeElement as HTMLElement;
  const steps: KategorieStep[] = [];
  fixture.componentInstance.do.subscribe((step) => steps.push(step));
  const shown = async () => {
    await fixture.whenStable();
    const arrows = [...box.querySelectorAll('button:not(.gone)')].map(
      (b) => b.ariaLabel?.split('.')[2],
    );
    return [box.querySelector('strong, p')!.textContent.trim(), ...arrows];
  };
  const set = (changed: object) => {
    for (const [name, value] of Object.entries(changed)) fixture.componentRef.setInput(name, value);
    return shown();
  };
  const tap = (nr: number) => {
    box.querySelectorAll('button')[nr].click();
    return shown();
  };
  const kategorien = list('A', 'B', 'C');

  expect(await set({ kategorien })).toEqual(['A', 'next']);
  expect(await tap(1)).toEqual(['B', 'previous', 'next']);
  expect(await tap(1)).toEqual(['C', 'previous']);
  expect(await tap(0)).toEqual(['B', 'previous', 'next']);
  expect(steps.map(({ id }) => id)).toEqual([1, 2, 1]);
  expect(steps[0]).toMatchObject({ komp: 4, direkt: true });

  // The page recolours its categories while the user stands in the middle of them.
  kategorien[1].cls = 'gc';
  expect(await shown()).toEqual(['B', 'previous', 'next']);
  expect(box.querySelector('.marker')!.classList).toContain('gc');

  kategorien[0].dname = '[Haus A]';
  expect(await set({ kategorien: [...kategorien] })).toEqual(['A [Haus A]', 'next']);
  expect(await set({ kategorien: [] })).toEqual(['GENERAL.GENERAL.nocategory']);
});
