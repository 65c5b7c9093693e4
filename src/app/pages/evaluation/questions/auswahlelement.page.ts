import { Component, computed, inject, input } from '@angular/core';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { SuchListeComponent } from '../../../components/select/such-liste.component';

interface Element {
  readonly id: number;
  readonly name: string;
  readonly pflicht: number;
  readonly fotopflicht?: number;
}

interface Choice {
  /** 0 for none; the other fields are missing then. */
  id: number;
  text?: string;
  pf?: number;
  fpf?: number;
}

/** Offers elements by name and closes with the tapped one. */
@Component({
  selector: 'app-auswahlelement',
  imports: [DialogFrameComponent, SuchListeComponent],
  template: `
    <dialog-frame
      [titel]="titel()"
      [farbe]="farbe()"
      [scroll]="false"
      (back)="dialog.close({ id: 0 })"
    >
      <h2 header>{{ text() }}</h2>
      <such-liste [rows]="rows()" (choose)="select($event.id)" />
    </dialog-frame>
  `,
  styles: `
    h2 {
      margin: 0;
      padding: 16px calc(16px + var(--edge-right)) 16px calc(16px + var(--edge-left));
      font-size: 1.0625rem;
      font-weight: 600;
    }
  `,
})
export class AuswahlelementPage {
  readonly dialog = inject<DialogRef<Choice>>(DialogRef);

  readonly elemente = input<readonly Element[]>([]);
  readonly titel = input('');
  /** Instruction above the list. */
  readonly text = input('');
  readonly farbe = input('dark');

  protected readonly rows = computed(() =>
    this.elemente().map(({ id, name }) => ({ id, text: name })),
  );

  protected select(id: number | string): void {
    const element = this.elemente().find((entry) => entry.id === id);
    if (!element) return;
    const { name, pflicht, fotopflicht } = element;
    this.dialog.close({ id: element.id, text: name, pf: pflicht, fpf: fotopflicht });
  }
}
