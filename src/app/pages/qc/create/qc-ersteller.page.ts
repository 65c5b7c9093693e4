/*
 * The dialog in which a quick check is entered and stored. Its signals hold the fields,
 * loadChoices fills the templates and variants to choose from, and needed tells which entries are
 * still missing. create then settles the counts, hands everything to createCheck and returns the
 * result to close with, or undefined to stay open. What is offered and asked for depends on the
 * user, on the configuration and on the chosen variant.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonCheckbox, IonInput } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { CreateBarComponent } from '../../../components/bar/create-bar.component';
import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { NumberFieldDirective } from '../../../components/fields/number-field.directive';
import type { FieldNumber } from '../../../services/formats/numbers';
import { NumbersService } from '../../../services/formats/numbers.service';
import { type AnyPlace, PLACES } from '../../../services/elements/kinds';
import { configuredList } from '../../../services/lists/configured-list';
import type { Objekt } from '../../../services/state/shared.service';
import { ToolsService } from '../../../services/state/tools.service';
import { CheckDialog } from '../../evaluation/create/check-dialog';
import { templatesOf } from '../../evaluation/create/templates';
import { NUMBERS, variants } from '../../evaluation/create/variants';
import { KindFieldComponent } from '../../record/kind-field.component';
import { createCheck } from './create-check';

interface Created {
  readonly id: number;
  readonly special: boolean;
}

/** Makes a quick check. Closes with what is needed to open it, or with nothing. */
@Component({
  selector: 'app-qc-ersteller',
  imports: [
    ChoiceFieldComponent,
    CreateBarComponent,
    DialogFrameComponent,
    IonCheckbox,
    IonInput,
    KindFieldComponent,
    NumberFieldDirective,
    TranslatePipe,
  ],
  templateUrl: './qc-ersteller.page.html',
  styleUrl: './qc-ersteller.page.css',
})
export class QcErstellerPage extends CheckDialog<Created> {
  private readonly numbers = inject(NumbersService);
  private readonly tools = inject(ToolsService);

  protected readonly texts = 'qcerstellen';
  protected readonly typen = [PLACES.raeume, PLACES.anlagen];
  protected readonly vh = configuredList(this.value('vh'));
  /**
   * The templates are undefined until they have been read, and the list is empty for that time.
   */
  protected readonly templateChoices = computed(() =>
    (this.templates() ?? []).map(({ id, name, special }) => ({
      id,
      name: special === 1 ? `${name} (S)` : name,
    })),
  );
  /**
   * A variant with 5 points named Standard reads "points: 5, Standard" in the user's language.
   * Where maxpoints is NUMBERS the value is a mark and no score, so just the word for failures is
   * shown.
   */
  protected readonly variantChoices = computed(() => {
    const [points, failure] = ['points', 'failure'].map((key) =>
      this.text(`GENERAL.GENERAL.${key}`),
    );
    return this.variante().map(({ id, name, maxpoints }) => ({
      id,
      name: maxpoints === NUMBERS ? failure : `${points}: ${maxpoints}, ${name}`,
    }));
  });

  protected readonly checkname = signal('');
  /**
   * In this and the other id fields 0 means that nothing has been chosen, which needed relies on.
   */
  protected readonly objekt_id = signal(0);
  protected readonly begleiter = signal('');
  protected readonly typ = signal<AnyPlace>(PLACES.raeume);
  protected readonly vh_id = signal(0);
  protected readonly template_id = signal(0);
  protected readonly variante_id = signal(0);
  protected readonly annahmezahl = signal<FieldNumber>('');
  protected readonly randomauswahl = signal(false);
  protected readonly maxanzahl = signal<FieldNumber>('');

  /**
   * Undefined until a variant is chosen, so accepts is false by then.
   */
  private readonly variant = computed(() =>
    this.variante().find(({ id }) => id === this.variante_id()),
  );
  /**
   * Read once when the dialog is built; a later change of the setting doesn't reach a dialog that
   * is already open.
   */
  private readonly qc_fehler = this.value('qc_fehler') === '1';
  /** From how many failures on a room isn't accepted. */
  protected readonly accepts = computed(
    () => this.qc_fehler && this.typ() === PLACES.raeume && this.variant()?.maxpoints === NUMBERS,
  );

  constructor() {
    super();
    // Text in either of the two fields counts as unsaved. Choices and counts alone don't, so they
    // can be lost without a question.
    this.dialog.unsaved = () => (this.checkname() || this.begleiter()) !== '';
  }

  protected isEnabled({ qc }: Objekt): boolean {
    return qc === 1;
  }

  /**
   * The user is taken at the time of loading. The variants are set after the templates, so their
   * arrival means that both are there.
   */
  protected async loadChoices(): Promise<void> {
    this.templates.set(await templatesOf(this.db, this.tools.userId()));
    this.variante.set(await variants(this.db));
  }

  /**
   * The keys are those of the texts that name a missing entry, and an empty, zero or false value
   * means missing. A name of blanks counts as empty. The last one is met while the box is off;
   * with the box on, an empty field gives Number('') = 0 and so is missing.
   */
  protected needed() {
    return {
      'MODALS.qcerstellen.checkname': this.checkname().trim(),
      'GENERAL.FM.object': this.objekt_id(),
      'GENERAL.FM.template': this.template_id(),
      'GENERAL.FM.variant': this.variante_id(),
      'MODALS.qcerstellen.numbertorandom': !this.randomauswahl() || Number(this.maxanzahl()) !== 0,
    };
  }

  /** A count whose field isn't shown doesn't matter. */
  private async settled(): Promise<boolean> {
    // Each entry carries its signal along with the value, so that the settled value can be written
    // back to the field it came from.
    const counts = [
      { key: 'acceptancenumber', shown: this.accepts(), number: this.annahmezahl },
      { key: 'numbertorandom', shown: this.randomauswahl(), number: this.maxanzahl },
    ]
      .filter(({ shown }) => shown)
      .map(({ key, number }) => ({
        name: this.text(`MODALS.qcerstellen.${key}`),
        value: number(),
        number,
      }));
    const settled = await this.numbers.settle(counts);
    // Writes back what settle left in value, also when the result is false, so the fields and the
    // settled counts agree.
    for (const { value, number } of counts) number.set(value);
    return settled;
  }

  protected async create(): Promise<Created | undefined> {
    // Has to come first: it may change maxanzahl and annahmezahl, which are read further down.
    if (!(await this.settled())) return undefined;
    // The template, the object and the variant are taken as found because needed asks for all
    // three before a check is made.
    const template = this.templates()!.find(({ id }) => id === this.template_id())!;
    const typ = this.typ() === PLACES.raeume ? 'raum' : 'anlage';
    // The number stays in its signal when the box is turned off again, so the box decides: off
    // gives 0, which means no sample.
    const sample = this.randomauswahl() ? Number(this.maxanzahl()) : 0;
    // An empty acceptance number is stored as 0.
    const check = {
      objekt_id: this.objekt_id(),
      objekt: this.objekte().find(({ id }) => id === this.objekt_id())!.name,
      bezeichnung: this.checkname(),
      begleiter: this.begleiter(),
      typ,
      vertragshalter: this.vh_id(),
      annahmezahl: Number(this.annahmezahl()) || 0,
      user_id: this.tools.userId(),
      bewertungohnenull: this.number('bewertungohnenull'),
    } as const;
    // Filled inside the callback, as storing itself just tells whether it worked. The start value
    // is not used after a failure.
    let created = { id: 0, maxanzahl: 0 };
    const stored = await this.overlays.storing(async () => {
      created = await createCheck(this.db, check, { template, variant: this.variant()!, sample });
    });
    // Nothing was stored and the entries are kept, so the user can try again.
    if (!stored) return undefined;
    // The check is already stored here. If 5 were asked for and none could be drawn, the user is
    // told so, and the dialog still closes with the new check.
    if (sample && !created.maxanzahl)
      await this.overlays.presentAlert(this.text('MODALS.qcerstellen.nosample'));
    return { id: created.id, special: template.special === 1 };
  }
}
