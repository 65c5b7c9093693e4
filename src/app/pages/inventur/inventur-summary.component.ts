import { Component, computed, input, output, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  businessOutline,
  checkmarkCircle,
  chevronDown,
  chevronUp,
  closeCircle,
} from 'ionicons/icons';

import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { VirtualForDirective } from '../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../components/virtual-list/virtual-list.component';
import { foundText, getColor, type Summary } from '../../services/inventories/summary';
import { ListFrameComponent } from '../list/list-frame.component';
import { type SummaryRow, summaryRows } from './summary-rows';

addIcons({
  businessOutline,
  checkmarkCircle,
  chevronDown,
  chevronUp,
  closeCircle,
});

/** The card with what an inventory has found so far, by buildings and rooms. */
@Component({
  selector: 'inventur-summary',
  imports: [
    ChoiceFieldComponent,
    IonIcon,
    ListFrameComponent,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  templateUrl: './inventur-summary.component.html',
  styleUrl: './inventur-summary.component.css',
})
export class InventurSummaryComponent {
  readonly titel = input.required<string>();
  readonly summary = input.required<Summary>();
  readonly back = output();

  protected readonly search_gebaeude_id_summary = signal(0);
  protected readonly search_raum_id_summary = signal(0);
  /** The rooms whose items are shown. */
  private readonly shown = signal<ReadonlySet<number>>(new Set());

  protected readonly gebaeude = computed(() => this.summary().gebaeude.map(choiceOf));
  private readonly building = computed(() =>
    this.summary().gebaeude.find(({ id }) => id === this.search_gebaeude_id_summary()),
  );
  protected readonly raeume = computed(() => this.building()?.raeume.map(choiceOf) ?? []);
  protected readonly rows = computed(() =>
    summaryRows(this.summary(), {
      building: this.building(),
      raum_id: this.search_raum_id_summary(),
      shown: this.shown(),
    }),
  );

  protected readonly keyOf = ({ key }: SummaryRow) => key;
  protected readonly getColor = getColor;
  protected readonly foundText = foundText;

  protected changeGebfilterSummary(id: number): void {
    this.search_gebaeude_id_summary.set(id);
    this.search_raum_id_summary.set(0);
  }

  protected toggleRaum(id: number): void {
    this.shown.update((shown) => {
      const now = new Set(shown);
      if (!now.delete(id)) now.add(id);
      return now;
    });
  }
}

const choiceOf = ({ id, bezeichnung }: { id: number; bezeichnung: string | null }) => ({
  id,
  name: bezeichnung ?? '',
});
