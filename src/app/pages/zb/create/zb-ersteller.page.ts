import { Component, computed, inject, signal, viewChild } from '@angular/core';
import { IonTextarea } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { CreateBarComponent } from '../../../components/bar/create-bar.component';
import { DateTimePickerComponent } from '../../../components/datum/datetimepicker.component';
import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { SpezifikationenComponent } from '../../../components/spezifikationen/spezifikationen.component';
import type { Db } from '../../../services/db/db.service';
import type { AnyPlace } from '../../../services/elements/kinds';
import { ASSESSED } from '../../../services/evaluation/checks/assessment-headers';
import { getlocalDate } from '../../../services/formats/dates';
import type { Choice } from '../../../services/lists/search';
import type { Objekt } from '../../../services/state/shared.service';
import { type OpenForm, whereIn, withoutOpenForms } from '../../../services/unfinished/left-forms';
import { Unfinished } from '../../../services/unfinished/unfinished.service';
import { admins } from '../../evaluation/create/admins';
import { CheckDialog } from '../../evaluation/create/check-dialog';
import { templatesFor } from '../../evaluation/create/templates';
import { levelVariants, type Variant } from '../../evaluation/create/variants';
import { KindFieldComponent } from '../../record/kind-field.component';
import { createAssessment, YES_NO } from './create-assessment';

const MODUL = 'zustandsbewertung';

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
export class ZbErstellerPage extends CheckDialog<number> {
  private readonly unfinished = inject(Unfinished);
  private readonly spezChild = viewChild.required(SpezifikationenComponent);

  protected readonly texts = 'zbersteller';
  protected readonly typen: readonly AnyPlace[] = ASSESSED;
  protected readonly admins = signal<readonly Choice[]>([]);
  /** Their ids are texts: 0 would mean that there is no choice yet. */
  protected readonly variantChoices = computed(() =>
    this.variante().map((variant) => ({ id: `${variant.id}`, name: this.variantName(variant) })),
  );

  /** What it begins with, or what is stored. */
  private start = {
    zb_admin: 0,
    zb_datum: getlocalDate(),
    objekt_id: 0,
    typ: this.typen[0],
    zb_bezeichnung: '',
    template_id: 0,
    variante: '',
  };
  protected readonly entered = signal(this.start);

  constructor() {
    super();
    this.dialog.unsaved = () => this.entered() !== this.start || this.spezChild().changed();
    this.dialog.form = () => {
      const { typ, objekt_id: _, ...values } = this.entered();
      const fields = this.spezChild().entered();
      return {
        ...this.form(),
        name: values.zb_bezeichnung,
        values: { ...values, on: typ.typ },
        fields,
      };
    };
  }

  override async ngOnInit(): Promise<void> {
    await super.ngOnInit();
    // what was typed here when the app was ended is there again
    await this.unfinished.resume(this.form(), [], ({ values, fields, where: { objekt_id } }) => {
      const { on, ...entered } = values as Partial<typeof this.start> & { on: string };
      this.patch({ ...entered, objekt_id, typ: this.typen.find(({ typ }) => typ === on) });
      this.spezChild().enter(fields);
    });
  }

  private form(): OpenForm {
    const where = whereIn({ objekt_id: this.entered().objekt_id });
    return { page: 'ZbListePage', kind: MODUL, record_id: 0, opened: {}, where };
  }

  protected isEnabled({ module }: Objekt): boolean {
    return !!module?.includes(MODUL);
  }

  protected async loadChoices(): Promise<void> {
    this.admins.set(await admins(this.db));
    this.templates.set(await templatesFor(this.db, MODUL));
    this.variante.set([YES_NO, ...(await levelVariants(this.db))]);
  }

  protected needed() {
    const zb = this.entered();
    // what was chosen before the app was ended may be gone
    const chosen = (choices: readonly Choice[] = [], chosen: Choice['id']) =>
      choices.some(({ id }) => id === chosen);
    return {
      'MODALS.zbersteller.admin': chosen(this.admins(), zb.zb_admin),
      'GENERAL.FM.object': chosen(this.objekte(), zb.objekt_id),
      'ZB.designation': zb.zb_bezeichnung.trim(),
      'GENERAL.FM.template': chosen(this.templates(), zb.template_id),
      'GENERAL.FM.variant': chosen(this.variantChoices(), zb.variante),
    };
  }

  protected patch(values: Partial<typeof this.start>): void {
    this.entered.update((zb) => ({ ...zb, ...values }));
  }

  protected async create(): Promise<number | undefined> {
    const { typ, template_id, variante, ...zb } = this.entered();
    const assessment = {
      ...zb,
      zb_typ: typ.typ,
      objekt: this.objekte().find(({ id }) => id === zb.objekt_id)!.name,
      bewertungohnenull: this.number('bewertungohnenull'),
    };
    const basis = {
      template: this.templates()!.find(({ id }) => id === template_id)!,
      variant: this.variante().find(({ id }) => `${id}` === variante)!,
      saveFields: async (id: number, tx: Db) => {
        await this.spezChild().saveSpez(id, tx);
        await tx.query(withoutOpenForms);
      },
    };
    let id = 0;
    const store = async () => {
      id = await createAssessment(this.db, assessment, basis);
      this.start = this.entered();
      this.spezChild().saved(id);
    };
    const stored = await this.unfinished.whileSaving(() => this.overlays.storing(store));
    return stored ? id : undefined;
  }

  private variantName(variant: Variant): string {
    if (variant === YES_NO) return this.text('GENERAL.GENERAL.yesno');
    const { stufen_noten, maxpoints, name } = variant;
    const points = this.text(`GENERAL.GENERAL.${stufen_noten === 1 ? 'grades' : 'points'}`);
    return `${points}: ${maxpoints}, ${name}`;
  }
}
