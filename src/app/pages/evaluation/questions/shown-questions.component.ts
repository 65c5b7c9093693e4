import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { Level } from '../../../services/evaluation/answers/levels';
import { Walk } from '../../../services/evaluation/walk/walk';
import type { Aktion } from './actions';
import { FragenComponent } from './fragen.component';

/** The questions of what the walk shows. The inputs are those of the question box. */
@Component({
  selector: 'shown-questions',
  imports: [FragenComponent, TranslatePipe],
  template: `
    @if (walk.shown(); as shown) {
      @if (!variant().length && !jein() && !fehlercheck()) {
        <p>{{ 'HELPERS.QUESTIONS.nolevels' | translate }}</p>
      }
      <fragen-box
        [typ]="shown.evaluated.typ"
        [check]="shown.evaluated.check"
        [fragen]="shown.fragen"
        [katref]="shown.evaluated.katref"
        [itemref]="shown.evaluated.itemref"
        [itemtyp]="shown.evaluated.itemtyp"
        [itemkompref]="shown.evaluated.itemkompref"
        [qcInfo]="qcInfo()"
        [fehlercheck]="fehlercheck()"
        [jein]="jein()"
        [ohnenull]="ohnenull()"
        [variant]="variant()"
        [sto]="sto()"
        [mnmodulaktiv]="mnmodulaktiv()"
        [qsfotobemerkungverpflichten]="qsfotobemerkungverpflichten()"
        [relevant]="relevant()"
        [relevant_text]="relevant_text()"
        [relevant_color]="relevant_color()"
        (do)="do.emit($event)"
      />
    }
  `,
  styles: `
    p {
      padding: 0 16px;
    }
  `,
})
export class ShownQuestionsComponent {
  protected readonly walk = inject(Walk);

  readonly fehlercheck = input(false);
  readonly jein = input(false);
  readonly ohnenull = input(0);
  readonly variant = input<readonly Level[]>([]);
  readonly sto = input(false);
  readonly mnmodulaktiv = input(false);
  readonly qsfotobemerkungverpflichten = input(false);
  readonly relevant = input(false);
  readonly relevant_text = input<string | null>('');
  readonly relevant_color = input<string | null>('');

  readonly do = output<Aktion>();

  private readonly objekt_id = computed(() => this.walk.shown()?.evaluated.objekt_id ?? 0);
  protected readonly qcInfo = computed(() => ({ objekt_id: this.objekt_id() }));
}
