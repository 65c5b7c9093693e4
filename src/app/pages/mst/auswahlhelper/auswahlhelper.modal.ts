/*
 * Dialog that asks which place a new record concerns and hands the answer to its caller through
 * the `DialogRef`. The record kind from the caller decides which kinds of place and which objects
 * are on offer. An `ElementChoice` holds the state: the steps of the form and a scanned code both
 * end in its `element()`, the one thing that is read when the user continues. The category of a
 * defect is kept apart from it, in a signal of its own.
 */
import {
  ChangeDetectorRef,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { close, scanOutline } from 'ionicons/icons';

import { Codes } from '../../../components/code/codes.service';
import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { FixedFieldComponent } from '../../../components/fields/fixed-field.component';
import { PlaceSelectComponent } from '../../../components/places/place-select.component';
import { PLACES } from '../../../services/elements/kinds';
import { escapeText } from '../../../services/formats/text';
import { configuredList } from '../../../services/lists/configured-list';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { SharedService } from '../../../services/state/shared.service';
import { KindFieldComponent } from '../../record/kind-field.component';
import type { MstElement } from '../check-mst';
import { ReportedRecordsComponent } from '../reported-records.component';
import { ElementChoice } from './element-choice';
import { RECORD_KINDS } from './record-kinds';

addIcons({ close, scanOutline });

interface ChosenElement {
  objekt_id: number;
  typ: MstElement | '';
  mstname: string;
  /** Its id; 0 when the user went back. */
  selectedItem: number;
  /** The category of a defect, 0 for none. */
  mangeltech_id: number;
  mangeltyp: 'gw' | 'normal' | '';
}

/**
 * The same object is handed out each time a user goes back, so whoever receives it must not change
 * it.
 */
const NOTHING: ChosenElement = {
  objekt_id: 0,
  typ: '',
  mstname: '',
  selectedItem: 0,
  mangeltech_id: 0,
  mangeltyp: '',
};

/** What a new fault, defect or ticket is about. */
@Component({
  selector: 'page-auswahlhelper',
  imports: [
    ChoiceFieldComponent,
    DialogFrameComponent,
    FixedFieldComponent,
    IonButton,
    IonIcon,
    IonToolbar,
    KindFieldComponent,
    PlaceSelectComponent,
    ReportedRecordsComponent,
    TranslatePipe,
  ],
  templateUrl: './auswahlhelper.modal.html',
  styleUrl: './auswahlhelper.modal.css',
})
export class AuswahlhelperModal {
  readonly dialog = inject<DialogRef<ChosenElement>>(DialogRef);
  protected readonly codes = inject(Codes);
  private readonly configuration = inject(ConfigurationService);
  private readonly overlays = inject(OverlaysService);
  protected readonly shared = inject(SharedService);
  private readonly translate = inject(TranslateService);
  private readonly view = inject(ChangeDetectorRef);

  /** What will be made. */
  readonly typmst = input<keyof typeof RECORD_KINDS>('sto');
  readonly farbe = input('dark');
  /** The object to start with. */
  readonly objekt_id = input(0);

  protected readonly record = computed(() => RECORD_KINDS[this.typmst()]);
  /**
   * Objects drop out only when the setting is exactly 1, and components only when the kind of
   * record does not allow them.
   */
  protected readonly kinds = computed(() =>
    Object.values(PLACES).filter(
      (place) =>
        (place !== PLACES.objekte || this.configured('stoobjektausblenden') !== 1) &&
        (place !== PLACES.teile || this.record().onComponents),
    ),
  );
  /**
   * The choice gets signals, not values: field initialisers run before the inputs are set, so
   * `this.objekt_id()` would still be 0 here. An object without modules is left out, because the
   * optional call then gives undefined.
   */
  protected readonly choice = new ElementChoice(
    computed(() =>
      this.shared
        .objekte()
        .filter(({ module }) => module?.includes(this.record().modul))
        .map(({ id, kurzname }) => ({ id, name: kurzname ?? '' })),
    ),
    this.objekt_id,
  );

  /**
   * The setting is read once, as the dialog is created, so it has to be there by then.
   */
  protected readonly mangeltypen = configuredList(this.configuration.getConfvalue('mangelkats'));
  protected readonly mangeltech_id = signal(0);
  protected readonly needsCategory = computed(
    () => this.record().hasCategory && this.configured('techstruktur_mangel') > 0,
  );

  private readonly reported = viewChild(ReportedRecordsComponent);
  private readonly answer = viewChild(ReportedRecordsComponent, { read: ElementRef });

  /** The answer stands below the steps, where a phone may not show it. */
  protected async check(): Promise<void> {
    // The order matters: the check must end first, then `detectChanges` puts its answer into the
    // page at once, and only then does scrolling work with the final layout. Without the answer on
    // screen both optional calls do nothing.
    await this.reported()?.check();
    this.view.detectChanges();
    this.answer()?.nativeElement.scrollIntoView({ block: 'nearest' });
  }

  /** Scans a code or, while there is one, goes back to the steps. */
  protected async scan(): Promise<void> {
    if (this.choice.scanned()) return this.choice.scanned.set(undefined);
    const code = await this.codes.scan();
    if (!code) return;
    try {
      // A hit alone is not enough. If `element()` is empty afterwards, the code either belongs to
      // something that cannot be used here, which the alert names, or is unknown.
      const found = await this.choice.find(code, this.kinds());
      if (this.choice.element()) return;
      const key = found ? 'MODALS.auswahlhelper.unusable' : 'ANLAGEN.barcodenotfound';
      const text = this.translate.instant(key, { name: escapeText(found?.name) });
      await this.overlays.presentAlert(text, this.translate.instant('GENERAL.ALERTS.info'));
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
    }
  }

  protected closeModal(): void {
    const element = this.choice.element();
    if (!element) return;
    // A category that is not set counts as 0, and so does a missing setting. With neither, 0
    // equals 0 and the type becomes 'gw'; with the setting at 8, category 8 gives 'gw' and 9 gives
    // 'normal'.
    const mangeltech_id = this.mangeltech_id();
    this.dialog.close({
      objekt_id: element.objekt_id,
      typ: this.choice.kind()!.mst,
      mstname: element.name,
      selectedItem: element.id,
      mangeltech_id,
      mangeltyp: mangeltech_id === this.configured('techstruktur_mangelgw') ? 'gw' : 'normal',
    });
  }

  protected backModal(): void {
    this.dialog.close(NOTHING);
  }

  /**
   * Settings can come as text: '7' becomes 7, while a missing, empty or non-numeric one becomes 0.
   */
  private configured(key: string): number {
    return Number(this.configuration.getConfvalue(key)) || 0;
  }
}
