import { Component, computed, signal } from '@angular/core';
import { IonInput, IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { CreateBarComponent } from '../../../components/bar/create-bar.component';
import { DateTimePickerComponent } from '../../../components/datum/datetimepicker.component';
import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { readLevels } from '../../../services/evaluation/answers/levels';
import { categoriesIn, readCategories } from '../../../services/evaluation/checks/selection';
import { configuredList } from '../../../services/lists/configured-list';
import type { Choice } from '../../../services/lists/search';
import type { Objekt } from '../../../services/state/shared.service';
import { admins } from '../../evaluation/create/admins';
import { CheckDialog } from '../../evaluation/create/check-dialog';
import { templatesFor } from '../../evaluation/create/templates';
import { NUMBERS, variants } from '../../evaluation/create/variants';
import { BonusFieldsComponent } from './bonus-fields.component';
import { createCheck, type NewCheck, YES_NO } from './create-check';

const NOTHING: NewCheck = {
  admin: 0,
  name: '',
  begleiter: '',
  objekt_id: 0,
  vertragspartner: 0,
  auditart: 0,
  atemp: 0,
  variant: 0,
  rb: 0,
  bb: 0,
  done: '',
  bm_typ: 0,
  bm_user: 0,
  bm_festgelegt: '',
  bm_gab: '',
  bm_gbis: '',
  bm_hoehe: '',
};

/** A kind of service check; `id` is its group. */
interface Art extends Choice {
  readonly id: number;
  readonly subid: number | string;
}

/** Makes a service check. Closes with its id, or with nothing. */
@Component({
  selector: 'app-qs-ersteller',
  imports: [
    BonusFieldsComponent,
    ChoiceFieldComponent,
    CreateBarComponent,
    DateTimePickerComponent,
    DialogFrameComponent,
    IonInput,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './qs-ersteller.page.html',
  styleUrl: './qs-ersteller.page.css',
})
export class QsErstellerPage extends CheckDialog<number> {
  protected readonly texts = 'qsersteller';

  protected readonly showservicecheckart = this.number('showservicecheckart') === 1;
  protected readonly qs_bonusmalus = this.number('qs_bonusmalus') === 1;
  protected readonly qsartdata = configuredList(this.value('qsartdata'));
  private readonly qsartdatadetail = configuredList<Art>(this.value('qsartdatadetail'));
  protected readonly vh = configuredList(this.value('vh'));
  private readonly allParts = (
    [
      ['rb', 'addroomassesstment', 'techstruktur_din277_id'],
      ['bb', 'addunitassesstment', 'techstruktur_din276_id'],
    ] as const
  ).map(([column, label, root]) => ({
    column,
    label: `MODALS.qsersteller.${label}`,
    root: this.number(root),
  }));
  /** Only those that the template has categories for. */
  protected readonly parts = computed(() => {
    const template = this.templates()?.find(({ id }) => id === this.entered().atemp);
    const categories = readCategories(template?.data ?? '');
    return this.allParts.filter(({ root }) => categoriesIn(categories, root).length);
  });
  /** Rooms and installations are rated in levels, also where all else is in percent. */
  protected readonly lacksLevels = computed(() => {
    const variant = this.variante().find(({ id }) => id === this.entered().variant);
    return !!variant && !readLevels(variant.stufen_value).length;
  });

  protected readonly admins = signal<readonly Choice[]>([]);
  protected readonly variantChoices = computed((): readonly Choice[] => {
    const [yesno, percent, points] = ['yesno', 'percent', 'points'].map((key) =>
      this.text(`GENERAL.GENERAL.${key}`),
    );
    const rated = this.variante().map(({ id, name, maxpoints }) => ({
      id,
      name: maxpoints === NUMBERS ? percent : `${points}: ${maxpoints}, ${name}`,
    }));
    return [{ id: YES_NO, name: yesno }, ...rated];
  });

  protected readonly entered = signal(NOTHING);
  protected readonly qag_id = signal(0);
  protected readonly arten = computed(() =>
    this.qsartdatadetail
      .filter(({ id }) => id === this.qag_id())
      .map(({ subid, name }) => ({ id: Number(subid), name })),
  );

  constructor() {
    super();
    this.dialog.unsaved = () => JSON.stringify(this.entered()) !== JSON.stringify(NOTHING);
  }

  protected isEnabled({ qs }: Objekt): boolean {
    return qs === 1;
  }

  protected async loadChoices(): Promise<void> {
    this.admins.set(await admins(this.db));
    this.templates.set(await templatesFor(this.db, 'servicecheck', this.value('qstemplates')));
    this.variante.set(await variants(this.db));
  }

  protected needed() {
    const { admin, name, objekt_id, atemp, variant } = this.entered();
    return {
      'MODALS.qsersteller.admin': admin,
      'MODALS.qsersteller.name': name.trim(),
      'GENERAL.FM.object': objekt_id,
      'GENERAL.FM.template': atemp,
      'GENERAL.FM.variant': variant,
    };
  }

  protected enter(values: Partial<NewCheck>): void {
    this.entered.update((check) => ({ ...check, ...values }));
  }

  protected want({ column, root }: (typeof this.allParts)[number], wanted: boolean): void {
    this.enter({ [column]: wanted ? root : 0 });
  }

  protected chooseVariant(id: number | string): void {
    this.enter({ variant: id === YES_NO ? YES_NO : Number(id) });
  }

  /** The first kind of a group is taken with it. */
  protected changeart(qag_id: number): void {
    this.qag_id.set(qag_id);
    this.enter({ auditart: this.arten().at(0)?.id ?? 0 });
  }

  protected async create(): Promise<number | undefined> {
    const settings = {
      bewertungohnenull: this.number('bewertungohnenull'),
      fragenkatalogvariant: this.number('fragenkatalogvariant'),
      cat_lastfk: this.value('cat_lastfk'),
      quest_lastfk: this.value('quest_lastfk'),
    };
    const offered = this.lacksLevels() ? [] : this.parts().map(({ column }) => column);
    const { rb, bb, ...entered } = this.entered();
    const check = {
      ...entered,
      rb: offered.includes('rb') ? rb : 0,
      bb: offered.includes('bb') ? bb : 0,
    };
    let id = 0;
    const stored = await this.overlays.storing(async () => {
      id = await createCheck(this.db, check, settings);
    });
    return stored ? id : undefined;
  }
}
