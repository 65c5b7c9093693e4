import { Component, computed, inject, signal, viewChild } from '@angular/core';
import { IonTextarea } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { type Db, DbService } from '../../../services/db/db.service';
import { admins } from '../../../services/evaluation/admins';
import { levelVariants, type Variant } from '../../../services/evaluation/variants';
import { LanguageService } from '../../../services/language/language.service';
import { SharedService } from '../../../services/shared/shared.service';
import { ConfigurationService } from '../../../services/tools/configuration.service';
import { getlocalDate } from '../../../services/tools/dates';
import { NumbersService } from '../../../services/tools/numbers.service';
import { OverlaysService } from '../../../services/tools/overlays.service';
import { escapeText } from '../../../services/tools/text';
import { CreateBarComponent } from '../../dialog/create-bar.component';
import { DialogFrameComponent } from '../../dialog/dialog-frame.component';
import { DialogRef } from '../../dialog/dialog-ref';
import { DateTimePickerComponent } from '../../helpers/datum/datetimepicker.component';
import { type Choice, ChoiceFieldComponent } from '../../helpers/picker/choice-field.component';
import { SpezifikationenComponent } from '../../helpers/spezifikationen/spezifikationen.component';
import { KindFieldComponent } from '../auswahlhelper/kind-field.component';
import { ELEMENT_KINDS } from '../auswahlhelper/kinds';
import { MODUL, type Template, templates, YES_NO } from './assessment-choices';
import { createAssessment } from './create-assessment';

/** Makes a condition assessment. Closes with its id, or with nothing. */
@Component({
  selector: 'app-zb-ersteller',
  imports: [
    ChoiceFieldComponent,
    CreateBarComponent,
    DateTimePickerComponent,
    DialogFrameComponent,
    IonTextarea,
    KindFieldComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './zb-ersteller.page.html',
})
export class ZbErstellerPage {
  readonly dialog = inject<DialogRef<number>>(DialogRef);
  private readonly configuration = inject(ConfigurationService);
  private readonly db = inject(DbService);
  private readonly language = inject(LanguageService);
  private readonly numbers = inject(NumbersService);
  private readonly overlays = inject(OverlaysService);
  private readonly shared = inject(SharedService);
  private readonly translate = inject(TranslateService);
  private readonly spezChild = viewChild.required(SpezifikationenComponent);

  protected readonly typen = ELEMENT_KINDS.filter(({ typ }) => typ !== 'Bauteil');
  protected readonly objekte = computed(() =>
    this.shared
      .objekte()
      .filter(({ module }) => module?.includes(MODUL))
      .map(({ id, kurzname }) => ({ id, name: kurzname ?? '' })),
  );
  protected readonly admins = signal<readonly Choice[]>([]);
  protected readonly templates = signal<readonly Template[] | undefined>(undefined);
  private readonly variante = signal<readonly Variant[]>([]);
  /** Their ids are texts: 0 would mean that there is no choice yet. */
  protected readonly variantChoices = computed(() =>
    this.variante().map((variant) => ({ id: `${variant.id}`, name: this.variantName(variant) })),
  );

  private readonly start = {
    zb_admin: 0,
    zb_datum: getlocalDate(),
    objekt_id: 0,
    typ: this.typen[0],
    zb_bezeichnung: '',
    template_id: 0,
    variante: '',
  };
  protected readonly entered = signal(this.start);

  /** What the office has to allow first. */
  protected readonly locked = computed(() => {
    if (!this.objekte().length) return 'MODALS.zbersteller.noobjects';
    return this.templates()?.length === 0 ? 'MODALS.zbersteller.notemplates' : '';
  });
  protected readonly missing = computed(() => {
    const zb = this.entered();
    const missing = {
      'MODALS.zbersteller.admin': !zb.zb_admin,
      'GENERAL.FM.object': !zb.objekt_id,
      'ZB.designation': !zb.zb_bezeichnung.trim(),
      'GENERAL.FM.template': !zb.template_id,
      'GENERAL.FM.variant': !zb.variante,
    };
    const names = Object.entries(missing).filter(([, is]) => is);
    return names.map(([key]) => this.text(key)).join(', ');
  });
  private saving = false;

  constructor() {
    this.dialog.unsaved = () => this.entered() !== this.start || this.spezChild().changed();
    void this.loadChoices();
  }

  private async loadChoices(): Promise<void> {
    try {
      this.admins.set(await admins(this.db));
      this.templates.set(await templates(this.db));
      this.variante.set([YES_NO, ...(await levelVariants(this.db))]);
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
    }
  }

  protected patch(values: Partial<typeof this.start>): void {
    this.entered.update((zb) => ({ ...zb, ...values }));
  }

  protected async closeModal(): Promise<void> {
    if (this.saving) return;
    this.saving = true;
    try {
      if (await this.numbers.settle(this.spezChild().spez())) await this.create();
    } finally {
      this.saving = false;
    }
  }

  private async create(): Promise<void> {
    const { typ, template_id, variante, ...zb } = this.entered();
    const assessment = {
      ...zb,
      zb_typ: typ.typ.toLowerCase(),
      objekt: this.objekte().find(({ id }) => id === zb.objekt_id)!.name,
      bewertungohnenull: Number(this.configuration.getConfvalue('bewertungohnenull')) || 0,
    };
    const basis = {
      template: this.templates()!.find(({ id }) => id === template_id)!,
      variant: this.variante().find(({ id }) => `${id}` === variante)!,
      saveFields: (id: number, tx: Db) => this.spezChild().saveSpez(id, tx),
    };
    let id = 0;
    const stored = await this.overlays.storing(async () => {
      id = await createAssessment(this.db, assessment, basis);
    });
    if (stored) this.dialog.close(id);
  }

  private variantName(variant: Variant): string {
    if (variant === YES_NO) return this.text('GENERAL.GENERAL.yesno');
    const { stufen_noten, maxpoints, name } = variant;
    const points = this.text(`GENERAL.GENERAL.${stufen_noten === 1 ? 'grades' : 'points'}`);
    return `${points}: ${maxpoints}, ${name}`;
  }

  private text(key: string): string {
    this.language.selected();
    return this.translate.instant(key);
  }
}
