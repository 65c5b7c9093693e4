import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  type OnInit,
  signal,
  viewChild,
} from '@angular/core';
import {
  IonButton,
  IonIcon,
  IonRadio,
  IonRadioGroup,
  IonTextarea,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudUploadOutline, scanOutline } from 'ionicons/icons';

import { Codes } from '../../../components/code/codes.service';
import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { Store } from '../../../platform/store';
import { CODED, type CodedPlace } from '../../../services/codes/places-with-code';
import { type BarcodeElement, getElementbyBarcode } from '../../../services/codes/stored-codes';
import { DbService } from '../../../services/db/db.service';
import { converttoSQLiteDatetime, getlocalDate } from '../../../services/formats/dates';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { isDemo } from '../../../services/server/demo-user';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { SharedService } from '../../../services/state/shared.service';
import { ToolsService } from '../../../services/state/tools.service';
import { type OpenForm, whereIn } from '../../../services/unfinished/left-forms';
import { Unfinished } from '../../../services/unfinished/unfinished.service';
import { KindUpload } from '../../record/kind-upload.service';
import { Saving } from '../../record/saving';
import { storeRecord } from '../../record/store-record';
import { WhileSendingDirective } from '../../record/while-sending.directive';
import { getPrio, standardPrio } from '../priorities';
import { type Fault, newFault, rowOf, storedFault } from './sto-data';

addIcons({ cloudUploadOutline, scanOutline });

/** What a fault can be on: the account's standard object, or what carries the scanned code. */
const KINDS = [
  { typ: 'objekt', label: 'GENERAL.GENERAL.general' },
  { typ: 'anlage', label: 'ANLAGEN.unitcomponent' },
  { typ: 'raum', label: 'GENERAL.FM.room' },
] as const;

type Kind = (typeof KINDS)[number]['typ'];

/** What is looked for by its code. */
const CODED_AS: Record<Kind, readonly CodedPlace[]> = {
  objekt: [],
  anlage: ['anlage', 'teil'],
  raum: ['raum'],
};

/** Beside the sentence. */
interface Entered {
  readonly elementtyp: Kind;
  readonly names: Partial<Record<Kind, string>>;
  readonly barcode: string;
  readonly stoid: number;
}

/** A fault in a sentence, typed or spoken into the keyboard, and a scan. All else are defaults. */
@Component({
  selector: 'app-sp',
  imports: [
    DialogFrameComponent,
    IonButton,
    IonIcon,
    IonRadio,
    IonRadioGroup,
    IonTextarea,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './sto-quick.page.html',
  styleUrl: './sto-quick.page.css',
  hostDirectives: [WhileSendingDirective],
})
export class SpracheingabePage implements OnInit {
  readonly dialog = inject<DialogRef<{ result: 1 }>>(DialogRef);
  protected readonly codes = inject(Codes);
  private readonly configuration = inject(ConfigurationService);
  private readonly db = inject(DbService);
  private readonly overlays = inject(OverlaysService);
  protected readonly sending = inject(WhileSendingDirective);
  private readonly shared = inject(SharedService);
  private readonly tools = inject(ToolsService);
  private readonly translate = inject(TranslateService);
  private readonly unfinished = inject(Unfinished);
  private readonly upload = inject(KindUpload);

  /** The kind of record; there are faults only. */
  readonly typ = input('sto');
  readonly farbe = input('mst');
  /** The object of faults without a scanned element. */
  readonly mststandardobjekt = input(0);

  protected readonly KINDS = KINDS;
  /** The demo user stores nothing. */
  protected readonly saves = !isDemo(inject(Store));
  protected readonly elementtyp = signal<Kind>('objekt');
  protected readonly texteingabe = signal('');
  private barcode = '';
  /** What the last scan has found, by its kind. */
  protected readonly names = signal<Partial<Record<Kind, string>>>({});
  /** What each kind stands for now. */
  protected readonly elements = computed(() => {
    const objekt = this.shared.objekte().find(({ id }) => id === this.mststandardobjekt());
    return { ...this.names(), objekt: objekt?.kurzname };
  });

  /** The fault that an upload has left here: the next try sends the same one. */
  private stoid = 0;
  /** What was entered when it was stored. */
  private stored = '';
  private readonly saving = new Saving(() => undefined);
  private readonly form: OpenForm = {
    page: 'MstStoPage',
    kind: 'stoerungen',
    record_id: 0,
    opened: { quick: true },
    where: whereIn({}),
  };
  private readonly field = viewChild.required(IonTextarea, { read: ElementRef });

  constructor() {
    this.dialog.unsaved = () => !!this.texteingabe() && this.entered() !== this.stored;
    this.dialog.form = () => ({
      ...this.form,
      name: this.texteingabe(),
      values: {
        elementtyp: this.elementtyp(),
        names: this.names(),
        barcode: this.barcode,
        stoid: this.stoid,
      },
    });
    const host: HTMLElement = inject(ElementRef).nativeElement;
    afterNextRender(() => {
      // after the title, which screen readers say first
      const focus = () => setTimeout(() => this.field().nativeElement.setFocus());
      host.closest('ion-modal')?.addEventListener('ionModalDidPresent', focus);
    });
  }

  ngOnInit(): Promise<void> {
    return this.unfinished.resume(this.form, [], ({ name, values }) => {
      const { elementtyp, names, barcode, stoid } = values as Entered;
      this.texteingabe.set(name);
      this.elementtyp.set(elementtyp);
      this.names.set(names);
      this.barcode = barcode;
      this.stoid = stoid;
    });
  }

  protected closeModal(): void {
    this.dialog.close({ result: 1 });
  }

  protected async scan(): Promise<void> {
    const code = await this.codes.scan();
    if (!code) return;
    this.barcode = code;
    this.names.set({});
    // what carries it may be of the other kind, which is chosen then
    const found = await this.withCode([...CODED_AS[this.elementtyp()], ...CODED]);
    if (!found) return;
    const typ = found.raum_id ? 'raum' : 'anlage';
    this.elementtyp.set(typ);
    this.names.set({ [typ]: found.name });
  }

  protected async saveSP(upload: boolean): Promise<void> {
    if (this.sending.active()) return;
    // from the tap on: what is typed after it was stored would be lost
    if (!(await this.sending.wait(this.send(upload)))) this.closeModal();
  }

  /** Completes with true when it stays open. */
  private async send(upload: boolean): Promise<boolean> {
    const stored = await this.saving.run({ numbers: [] }, async () => {
      const element = await this.element();
      if (!element) return false;
      const { objekt_id, anlage_id, teil_id, raum_id } = element;
      const place = { objekt_id, anlage_id, teil_id, raum_id };
      return this.overlays.storing(() => this.saveSto(place));
    });
    // what stays on the device is told, and goes up with the next tap
    return !stored || (upload && !!(await this.upload.send('stoerungen', this.stoid)));
  }

  /** What the fault is on. Nothing when there is no code that leads there, which is told. */
  private async element(): Promise<Omit<BarcodeElement, 'id'> | undefined> {
    const typ = this.elementtyp();
    if (typ === 'objekt')
      return {
        name: '',
        objekt_id: this.mststandardobjekt(),
        anlage_id: 0,
        teil_id: 0,
        raum_id: 0,
      };
    return this.withCode(CODED_AS[typ]);
  }

  private async withCode(kinds: readonly CodedPlace[]): Promise<BarcodeElement | undefined> {
    const found = await getElementbyBarcode(this.db, this.barcode, new Set(kinds));
    if (found.id) return found;
    const text = (key: string) => this.translate.instant(`GENERAL.ALERTS.${key}`);
    await this.overlays.presentAlert(text('barcodenotfound'), text('info'));
    return undefined;
  }

  private async saveSto(place: Partial<Fault>): Promise<void> {
    const userId = this.tools.userId();
    const prio = standardPrio(await getPrio(this.db, this.translate, '1'));
    const conf = (key: string) => this.configuration.getConfvalue(key);
    const entered = this.entered();
    const edit_time = converttoSQLiteDatetime(getlocalDate());
    const given = { ...place, edit_time, beschreibung: this.texteingabe() };
    const kept = await storedFault(this.db, this.stoid);
    const fault = kept ? { ...kept, ...given } : newFault({ userId, prio, conf }, given);
    this.stoid = await storeRecord(this.db, 'stoerungen', fault.id, rowOf(fault));
    this.stored = entered;
  }

  private entered(): string {
    return [this.elementtyp(), this.barcode, this.texteingabe()].join('\n');
  }
}
