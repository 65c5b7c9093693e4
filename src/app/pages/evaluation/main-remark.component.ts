import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import type { Header } from '../../services/evaluation/walk/walk';
import { OverlaysService } from '../../services/screen/overlays.service';

/** The field for the main remark of the element in hand. */
@Component({
  selector: 'main-remark',
  imports: [TranslatePipe],
  template: `
    @if (walk.shown()?.header; as header) {
      <textarea
        #remark
        rows="2"
        [attr.aria-label]="'CHECK.writeremark' | translate"
        [placeholder]="'CHECK.writeremark' | translate"
        [value]="header.bemerkung"
        (input)="changebem(header, remark.value)"
      ></textarea>
    }
  `,
  styles: `
    textarea {
      display: block;
      box-sizing: border-box;
      width: calc(100% - 16px);
      margin: 8px 8px 0;
      border: 1px solid var(--ion-border-color);
      border-radius: var(--radius);
      padding: 12px;
      background: var(--surface);
      color: inherit;
      font: inherit;
      resize: vertical;
    }
    /* As in all other fields: WebKit's own grey can't be read in the dark. */
    textarea::placeholder {
      color: inherit;
      opacity: 0.6;
    }
  `,
})
export class MainRemarkComponent {
  protected readonly walk = inject(ElementWalk);
  private readonly overlays = inject(OverlaysService);

  /** With every letter: whoever types may be called away. */
  protected changebem(header: Header, text: string): void {
    void this.overlays.stored(() => this.walk.changebem(header, text));
  }
}
