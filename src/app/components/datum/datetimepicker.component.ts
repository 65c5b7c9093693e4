import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';

import { converttoJSDate } from '../../services/formats/dates';
import { DialogService } from '../dialog/dialog.service';
import { FieldButtonComponent } from '../fields/field-button.component';
import { CalendarPopover } from './calendar.popover';
import { dateText } from './date-text';

/** Date field of forms. Its value is a text with the digits of the local wall clock. */
@Component({
  selector: 'app-datetimepicker',
  imports: [FieldButtonComponent],
  template: `
    <field-button
      icon="calendar-outline"
      [fieldId]="field_id()"
      [text]="shown()"
      [label]="label()"
      [clearable]="showclear()"
      (open)="pick()"
      (clear)="take('')"
    />
  `,
})
export class DateTimePickerComponent {
  private readonly dialogs = inject(DialogService);

  readonly modelvariable = input<string | null>();
  readonly isdatetime = input(false);
  /** Without it the owner never learns a new value. */
  readonly emitchange = input(false);
  readonly field_id = input('date');
  /** First and last year on offer. */
  readonly min = input(1900);
  readonly max = input(new Date().getFullYear() + 2);
  readonly showclear = input(false);
  /** Said by screen readers before the date. */
  readonly label = input('');
  readonly zeitformat = input<'H:mm' | 'HH:mm'>('H:mm');

  /** The new value; empty after clearing. */
  readonly do = output<string>();

  private readonly value = linkedSignal(() => this.modelvariable() ?? '');
  /** A stored date that is later than all on offer would become the last of them. */
  private readonly lastYear = linkedSignal<number, number>({
    source: () => Number(converttoJSDate(this.value()).slice(0, 4)),
    computation: (year, previous) => Math.max(this.max(), year, previous?.value ?? 0),
  });
  protected readonly shown = computed(() =>
    dateText(this.value(), this.isdatetime() ? this.zeitformat() : undefined),
  );

  protected async pick(): Promise<void> {
    const value = await this.dialogs.openPopover(CalendarPopover, {
      value: this.value(),
      withTime: this.isdatetime(),
      min: `${this.min()}-01-01T00:00:00`,
      max: `${this.lastYear()}-12-31T23:59:59`,
    });
    if (value) this.take(value);
  }

  protected take(value: string): void {
    this.value.set(value);
    if (this.emitchange()) this.do.emit(value);
  }
}
