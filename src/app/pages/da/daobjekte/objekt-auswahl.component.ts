/*
 * Lets objects be ticked and hands the ticked ones to the parent; it takes nothing out itself.
 * Ticks are kept by id, apart from the search, which narrows only what is displayed. The count of
 * ticks plus those already out is measured against the limit, and ticking beyond it brings up an
 * alert.
 */
import { Component, computed, inject, input, output, signal } from '@angular/core';
import { IonButton, IonCheckbox, IonIcon, IonSearchbar, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudDownloadOutline } from 'ionicons/icons';

import { VirtualForDirective } from '../../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../../components/virtual-list/virtual-list.component';
import { IonicNamesDirective } from '../../../services/language/ionic-names.directive';
import { folded } from '../../../services/lists/lists';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ListFrameComponent } from '../../list/list-frame.component';
import type { DaObjekt } from './objekte-data';

addIcons({ cloudDownloadOutline });

/** The most objects that can be out at a time. */
export const MaximalObjekte = 25;

/** The card on which objects are chosen for data collection. */
@Component({
  selector: 'objekt-auswahl',
  imports: [
    IonButton,
    IonCheckbox,
    IonicNamesDirective,
    IonIcon,
    IonSearchbar,
    IonToolbar,
    ListFrameComponent,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  templateUrl: './objekt-auswahl.component.html',
  styleUrl: './objekt-auswahl.component.css',
})
export class ObjektAuswahlComponent {
  private readonly overlays = inject(OverlaysService);
  private readonly translate = inject(TranslateService);

  /** Those that are not out. */
  readonly objekte = input.required<readonly DaObjekt[]>();
  /** How many are out already. */
  readonly InBearbeitungObjekte = input.required<number>();
  /** The ids of those with work that has to go up first. */
  readonly objekthatinfo = input.required<ReadonlySet<number>>();

  readonly herunterladen = output<readonly DaObjekt[]>();
  readonly back = output();

  protected readonly searchTerm = signal('');
  /**
   * Both sides are folded before comparing. An empty search is contained in every name, so it
   * shows the full list.
   */
  protected readonly shown = computed(() => {
    const wanted = folded(this.searchTerm().trim());
    return this.objekte().filter(({ kurzname }) => folded(kurzname).includes(wanted));
  });
  /** Also those that the search hides. */
  private readonly selected = signal<ReadonlySet<number>>(new Set());
  protected readonly selectedObjekte = computed(() => this.selected().size);
  /**
   * How far the limit would be exceeded: 24 out and 2 ticked give 1, while 24 and 1 give 0, which
   * is exactly full. Negative values are free places.
   */
  protected readonly tooMany = computed(
    () => this.InBearbeitungObjekte() + this.selectedObjekte() - MaximalObjekte,
  );
  protected readonly waiting = computed(() =>
    this.objekte().some(({ id }) => this.objekthatinfo().has(id)),
  );

  protected isSelected({ id }: DaObjekt): boolean {
    return this.selected().has(id);
  }

  protected countBearbeitung({ id }: DaObjekt, selected: boolean): void {
    // Works on a copy, because the signal wouldn't report a change inside the same set.
    const ids = new Set(this.selected());
    if (selected) ids.add(id);
    else ids.delete(id);
    // Stored before `tooMany` is read, so the check counts the object just ticked.
    this.selected.set(ids);
    // Unticking never alerts, even if there are still too many. Ticking too many does, but the
    // tick remains.
    if (!selected || this.tooMany() <= 0) return;
    const count = { m: MaximalObjekte, n: this.InBearbeitungObjekte() };
    void this.overlays.presentAlert(this.translate.instant('DA.OBJECTS.message4', count));
  }

  protected take(): void {
    // Goes through `objekte`, not `shown`, so ticked objects hidden by the search are included.
    // Ids that have left the input meanwhile fall out.
    this.herunterladen.emit(this.objekte().filter((objekt) => this.isSelected(objekt)));
  }
}
