import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonInput } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import type { FieldNumber } from '../../services/formats/numbers';
import { NumberFieldDirective } from './number-field.directive';

@Component({
  imports: [IonInput, NumberFieldDirective],
  template: '<ion-input numberField="whole" [(number)]="count"><input /></ion-input>',
})
class Form {
  readonly count = signal<FieldNumber>(1);
}

// WebKit alone places the cursor as a tap ends, and only where its end is let through.
it('keeps the number selected by the tap that brings the focus, and lets the next place the cursor', async () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const form = TestBed.createComponent(Form);
  await form.whenStable();
  const input: HTMLInputElement = form.nativeElement.querySelector('input');
  const held = (...events: string[]) =>
    events.filter(
      (type) => !input.dispatchEvent(new Event(type, { bubbles: true, cancelable: true })),
    );
  expect(held('mousedown', 'focusin', 'mouseup')).toEqual(['mouseup']);
  expect(held('mousedown', 'mouseup')).toEqual([]);
  // a tap on the label brings the focus after its end
  expect(held('mousedown', 'mouseup', 'focusin', 'mousedown', 'mouseup')).toEqual([]);
});
