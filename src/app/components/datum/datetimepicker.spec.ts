import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { DialogRef } from '../dialog/dialog-ref';
import { DialogService } from '../dialog/dialog.service';
import { CalendarPopover } from './calendar.popover';
import { DateTimePickerComponent } from './datetimepicker.component';

it.each([
  ['a date beyond the years on offer', '2092-06-30'],
  ['one that stands for no end', '9999-12-31'],
])('%s stays when the calendar is only looked at', async (_, stored) => {
  TestBed.configureTestingModule({
    providers: [
      provideIonicAngular(),
      provideTranslateService(),
      { provide: DialogRef, useValue: new DialogRef(() => undefined) },
    ],
  });
  let picked: string | undefined;
  const popovers = vi.spyOn(TestBed.inject(DialogService), 'openPopover');
  popovers.mockImplementation(async (_, inputs) => {
    const { componentRef, componentInstance } = TestBed.createComponent(CalendarPopover);
    for (const [name, value] of Object.entries({ ...inputs, ...(picked && { value: picked }) }))
      componentRef.setInput(name, value);
    // 8000 would freeze the page for half a minute
    expect(componentInstance['years']().length).toBeLessThan(300);
    return componentInstance['chosen']();
  });
  const field = TestBed.createComponent(DateTimePickerComponent);
  const taken: string[] = [];
  field.componentInstance.do.subscribe((date) => {
    taken.push(date.slice(0, 10));
    field.componentRef.setInput('modelvariable', date);
  });
  field.componentRef.setInput('emitchange', true);
  field.componentRef.setInput('modelvariable', stored);
  // then another one, and back
  for (picked of [undefined, '2020-01-05', stored]) await field.componentInstance['pick']();
  expect(taken).toEqual([stored, '2020-01-05', stored]);
});
