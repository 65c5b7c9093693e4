import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { DialogService } from '../dialog/dialog.service';
import { AuswahlfeldhelperComponent } from './auswahlfeldhelper.component';

it('shows what its owner holds', async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular(), provideTranslateService()] });
  vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockResolvedValue({
    elementid: 5,
    elementname: 'Foyer',
  });
  const fixture = TestBed.createComponent(AuswahlfeldhelperComponent);
  const field: HTMLElement = fixture.nativeElement;
  fixture.componentInstance.do.subscribe((id) =>
    fixture.componentRef.setInput('scopevariable', id),
  );
  const shown = async () => {
    await fixture.whenStable();
    return field.querySelector('span')!.textContent;
  };
  const tap = (button: string) => field.querySelector<HTMLElement>(button)!.click();

  fixture.componentRef.setInput('itemText', 'Raum auswählen');
  expect(await shown()).toBe('Raum auswählen');
  tap('.open');
  expect(await shown()).toBe('Foyer');
  fixture.componentRef.setInput('scopevariable', 0);
  expect(await shown()).toBe('Raum auswählen');
  tap('.open');
  expect(await shown()).toBe('Foyer');
  tap('.clear');
  expect(await shown()).toBe('');

  fixture.componentRef.setInput('itemText', 'Flur');
  fixture.componentRef.setInput('scopevariable', 3);
  tap('.open');
  expect(await shown()).toBe('Foyer');
  fixture.componentRef.setInput('scopevariable', 3);
  expect(await shown()).toBe('Flur');
});
