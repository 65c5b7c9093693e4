import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { dayText } from '../../components/datum/date-text';
import { DialogFrameComponent } from '../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../components/dialog/dialog-ref';

/** A maintenance appointment, in the server's own words. */
export interface Termin {
  readonly ultimatum_ist: string;
  readonly typ: string;
  readonly interval: string;
  readonly bearbeiter: string;
}

export interface Mangeltermin {
  readonly datum: string;
  readonly bezeichnung: string;
}

/** What was done at an installation, what is late, what comes next, and its open defects. */
@Component({
  selector: 'app-termineliste',
  imports: [DialogFrameComponent, TranslatePipe],
  template: `
    <dialog-frame
      [titel]="'ANLAGEN.appointments' | translate"
      [farbe]="farbe()"
      (back)="dialog.close()"
    >
      <div class="column">
        @for (section of sections(); track section.title) {
          <h2>{{ section.title | translate }}</h2>
          <ul>
            @for (termin of section.termine; track $index) {
              <li>
                <strong>{{ day(termin.ultimatum_ist) }}</strong>
                <span>{{ termin.typ }}</span>
                <span>{{ 'GENERAL.GENERAL.interval' | translate }}: {{ termin.interval }}</span>
                <span
                  >{{ 'GENERAL.GENERAL.responsible' | translate }}: {{ termin.bearbeiter }}</span
                >
              </li>
            }
          </ul>
        }
        @if (ListeMangeltermine().length) {
          <h2>{{ 'ANLAGEN.title4' | translate }}</h2>
          <ul>
            @for (termin of ListeMangeltermine(); track $index) {
              <li>
                <strong>{{ day(termin.datum) }}</strong>
                <span>{{ termin.bezeichnung }}</span>
              </li>
            }
          </ul>
        }
      </div>
    </dialog-frame>
  `,
  styleUrl: './termineliste.page.css',
})
export class terminelistePage {
  readonly dialog = inject<DialogRef<void>>(DialogRef);
  protected readonly day = dayText;

  readonly farbe = input('dark');
  readonly Termine1 = input<readonly Termin[]>([]);
  readonly Termine2 = input<readonly Termin[]>([]);
  readonly Termine3 = input<readonly Termin[]>([]);
  readonly ListeMangeltermine = input<readonly Mangeltermin[]>([]);

  protected readonly sections = computed(() =>
    [
      { title: 'ANLAGEN.title1', termine: this.Termine1() },
      { title: 'ANLAGEN.title2', termine: this.Termine2() },
      { title: 'ANLAGEN.title3', termine: this.Termine3() },
    ].filter(({ termine }) => termine.length),
  );
}
