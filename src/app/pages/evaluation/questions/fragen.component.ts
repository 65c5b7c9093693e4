import {
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircle, alertCircleOutline, save } from 'ionicons/icons';

import { questionsWithTips } from '../../../components/tipps/tips';
import { DbService } from '../../../services/db/db.service';
import { type Evaluated, makeAnswers } from '../../../services/evaluation/answers/answers';
import {
  colourOf,
  failingLevels,
  failOf,
  lackOf,
  type Level,
} from '../../../services/evaluation/answers/levels';
import { type Frage, isOpen } from '../../../services/evaluation/answers/question';
import {
  type ElementColumn,
  type Evaluation,
  type EvaluationKind,
  EVALUATIONS,
} from '../../../services/evaluation/checks/kinds';
import { parseNumber } from '../../../services/formats/numbers';
import { capFirstLetter } from '../../../services/formats/text';
import { LanguageService } from '../../../services/language/language.service';
import { sortItems } from '../../../services/lists/lists';
import { log } from '../../../services/log';
import { drawn } from '../../../services/screen/drawn';
import { ToolsService } from '../../../services/state/tools.service';
import { type ActionButton, ACTIONS, type Aktion } from './actions';

addIcons({ alertCircle, alertCircleOutline, save });

const FIRST = 6;

/**
 * The questions of one category, about one element or about the check itself:
 *
 *     <fragen-box typ="rb" [check]="qsid()" [fragen]="frb()" [katref]="tech_id()"
 *       itemtyp="raum_id" [itemref]="room()" [itemkompref]="bewertung_id()"
 *       [variant]="variant()" (do)="fragenaktionen($event)" />
 *
 * It makes their blank answer rows and changes the page's own records; the page writes the answers
 * and opens all dialogs.
 */
@Component({
  selector: 'fragen-box',
  imports: [IonButton, IonIcon, TranslatePipe],
  templateUrl: './fragen.component.html',
  styleUrl: './fragen.component.css',
  host: {
    // a phone may end the app while another one is in front
    '(document:visibilitychange)': 'saveTyped()',
    '[class.long]': 'cells() > 8',
    '[style.--few]': 'columns(7)',
    '[style.--many]': 'columns(11)',
    '[style.--all]': 'columns(13)',
    '[style.--buttons]': 'buttons().length',
  },
})
export class FragenComponent {
  private readonly db = inject(DbService);
  private readonly language = inject(LanguageService);
  private readonly tools = inject(ToolsService);
  private readonly destroyed = inject(DestroyRef);

  readonly typ = input.required<EvaluationKind>();
  /** Whose answers they are. */
  readonly check = input.required<number>();
  /** May hold those of other categories and elements too. */
  readonly fragen = input.required<readonly Frage[]>();
  /** The category to show. */
  readonly katref = input.required<number>();
  /** `komp` of the questions to show. */
  readonly itemkompref = input(-1);
  /** The evaluated element and the column that names it. */
  readonly itemref = input(0);
  readonly itemtyp = input<ElementColumn | ''>('');
  /** The check's object. */
  readonly qcInfo = input({ objekt_id: 0 });
  readonly variant = input<readonly Level[]>([]);
  /** How many of the lowest levels can't be chosen. */
  readonly ohnenull = input(0);
  /** Yes or no in place of a level. */
  readonly jein = input(false);
  /** A number in place of a level. */
  readonly fehlercheck = input(false);
  /** Whether the user has the modules of faults and of measures. */
  readonly sto = input(false);
  readonly mnmodulaktiv = input(true);
  /** Poor answers need a picture and a remark. */
  readonly qsfotobemerkungverpflichten = input(false);
  /** Questions can be marked as not relevant. */
  readonly relevant = input(false);
  readonly relevant_text = input<string | null>('');
  readonly relevant_color = input<string | null>('');

  readonly do = output<Aktion>();

  /** Nothing is shown before the first questions have their answer rows. */
  private readonly inProcess = signal(true);
  protected readonly failed = signal(false);
  protected readonly again = signal(0);
  private readonly katFilter = signal({ ref: 0, komp: 0 });
  private readonly tippids = signal<ReadonlySet<number>>(new Set());
  private readonly touched = signal<Frage | undefined>(undefined);
  private runs = 0;
  /** Its number was typed and not saved yet. */
  private typed?: Frage;

  /** The shown questions. An exchanged question is a new one in the same record. */
  protected readonly blocks = computed(
    () => {
      if (this.inProcess() || this.failed()) return undefined;
      return this.questionsOf(this.katFilter()).map((frage) => ({ frage, id: frage.id }));
    },
    {
      equal: (a, b) =>
        a?.length === b?.length &&
        !!a?.every(({ frage, id }, i) => frage === b![i].frage && id === b![i].id),
    },
  );
  /** The first ones fill the screen; all others follow once these are there. */
  private readonly allDrawn = signal(false);
  protected readonly drawnBlocks = computed(() =>
    this.allDrawn() ? this.blocks() : this.blocks()?.slice(0, FIRST),
  );
  /** Where the user is: the first open question from the one touched last. */
  protected readonly current = computed(() => {
    const shown = this.blocks()?.map(({ frage }) => frage) ?? [];
    const from = Math.max(0, shown.indexOf(this.touched()!));
    return [...shown.slice(from), ...shown.slice(0, from)].find((f) => isOpen(f, this.jein()));
  });

  protected readonly mode = computed(() => {
    if (this.jein()) return this.fehlercheck() ? undefined : 'jein';
    return this.fehlercheck() ? 'zahl' : 'punkte';
  });
  protected readonly variantreal = computed(() => this.variant().map(colourOf));
  private readonly rule = computed(() => ({
    jein: this.jein(),
    qsfotobemerkungverpflichten: this.qsfotobemerkungverpflichten(),
    // a number is no level
    frageergebnisfail: this.fehlercheck() ? [] : failingLevels(this.variant()),
  }));
  protected readonly showBigCheckboxes = computed(
    () => this.tools.platformWidth() >= 600 || this.variant().length <= 8,
  );
  /** The box for "not relevant" is as wide as two levels. */
  protected readonly cells = computed(() =>
    this.mode() === 'punkte' ? this.variant().length + (this.relevant() ? 2 : 0) : 0,
  );
  protected readonly isTabletiPad = this.tools.isTabletiPad;
  protected readonly buttons = computed(() =>
    ACTIONS.filter(
      ({ funktion, kinds }) =>
        kinds.includes(this.typ()) &&
        (funktion !== 'sto' || this.sto()) &&
        (funktion !== 'mn' || this.mnmodulaktiv()),
    ),
  );
  protected readonly YES_NO = [
    { value: 'ja', text: 'GENERAL.BUTTONS.yes' },
    { value: 'nein', text: 'GENERAL.BUTTONS.no' },
  ] as const;
  protected readonly capFirstLetter = capFirstLetter;

  constructor() {
    effect(() => {
      this.again();
      this.fragen();
      const shown = {
        typ: this.typ(),
        check: this.check(),
        katref: this.katref(),
        itemkompref: this.itemkompref(),
        itemtyp: this.itemtyp(),
        itemref: this.itemref(),
        objekt_id: this.qcInfo().objekt_id,
      };
      untracked(() => {
        this.saveTyped();
        this.typed = undefined;
        void this.run(shown);
      });
    });
    afterRenderEffect(() => {
      if (!this.blocks()) return;
      void drawn().then(() => this.allDrawn.set(true));
      untracked(() => this.emit({ funktion: 'update', frage: {} }));
    });
  }

  /** How many levels stand in a row where there is room for `most`. */
  protected columns(most: number): number {
    return Math.ceil(this.cells() / Math.ceil(this.cells() / most)) || 1;
  }

  /** The buttons of a question. */
  protected actionsOf(frage: Frage): ActionButton[] {
    return this.buttons().filter(({ funktion, shown }) => {
      if (frage.disabled && funktion !== 'deakt') return false;
      if (funktion === 'showtipp') return this.tippids().has(frage.id);
      return shown?.(frage) ?? true;
    });
  }

  /** A second tap on the chosen answer takes it back. */
  protected checkCheck(frage: Frage, answer: number | 'ja' | 'nein'): void {
    if (typeof answer === 'number') frage.punkte = frage.punkte === answer ? -1 : answer;
    else frage.jein = frage.jein === answer ? '' : answer;
    this.aktion('updateFrage', frage);
  }

  protected checkRelevant(frage: Frage): void {
    frage.punkte = -1;
    frage.nichtrelevant = frage.nichtrelevant === 1 ? 0 : 1;
    this.aktion('updateFrage', frage);
  }

  protected enter(frage: Frage, text: string): void {
    frage.punkte2 = text;
    this.typed = frage;
  }

  /**
   * Who goes on without the save button loses nothing, nor does who types the 0 that stands there
   * already: that is no change to the browser. A field that is left because the page shows
   * another element comes too late: its number was saved before, and would become the other one's.
   */
  protected leave(frage: Frage): void {
    if (this.typed === frage) this.saveCheck(frage);
  }

  protected saveTyped(): void {
    if (this.typed) this.saveCheck(this.typed);
  }

  protected saveCheck(frage: Frage): void {
    const entry = this.entryOf(frage);
    if (entry === undefined) return;
    this.typed = undefined;
    frage.punkte = Math.min(entry, 100);
    frage.punkte2 = entry < 0 ? '' : frage.punkte;
    this.aktion('updateFrage', frage);
  }

  /** The number in the field is not the saved one. */
  protected checkDiff(frage: Frage): boolean {
    return this.entryOf(frage) !== frage.punkte;
  }

  /** What stands in the field: -1 for nothing, and nothing for what it doesn't take. */
  protected entryOf({ punkte2 }: Frage): number | undefined {
    const text = String(punkte2 ?? '').trim();
    if (!text) return -1;
    const entry = Number(parseNumber(text, 'whole', this.language.selected())[0]);
    return entry >= 0 ? entry : undefined;
  }

  protected checkFrage(frage: Frage): string[] {
    return lackOf(frage, this.rule()).map((what) => `QS.${what}required`);
  }

  protected aktion(funktion: Exclude<Aktion['funktion'], 'update'>, frage: Frage): void {
    this.touched.set(frage);
    frage.fail = failOf(frage, this.rule());
    this.emit({ funktion, frage });
  }

  /**
   * Two showings at the same time make no row twice. When the rows can't be made no question is
   * shown, or its answer would be written nowhere.
   */
  private async run(shown: Evaluated): Promise<void> {
    const { typ, katref, itemkompref, itemref } = shown;
    const { header, elements, tips }: Evaluation = EVALUATIONS[typ];
    const element = '' in elements || itemref;
    if (!this.fragen().length || !katref || !element || (header && !itemkompref)) return;
    const filter = { ref: katref, komp: itemkompref };
    this.katFilter.set(filter);
    const questions = this.questionsOf(filter);
    if (!questions.length) return;
    const ids = questions.map(({ id }) => id);

    const run = ++this.runs;
    let failed = false;
    let tippids: ReadonlySet<number> = new Set();
    try {
      const complete = questions.every(({ stored }) => stored);
      if (!complete && (await makeAnswers(this.db, shown, questions)))
        this.emit({ funktion: 'update', frage: {} });
    } catch (error) {
      log('fragen-box', error);
      failed = true;
    }
    if (tips && !failed)
      tippids = await questionsWithTips(this.db, ids).catch((error) => {
        log('checkforTipps', error);
        return tippids;
      });
    if (run !== this.runs) return;
    this.tippids.set(tippids);
    this.failed.set(failed);
    this.inProcess.set(false);
  }

  /** By their position, which is compared as a text. */
  private questionsOf({ ref, komp }: { ref: number; komp: number }): Frage[] {
    const shown = this.fragen().filter((frage) => frage.ref === ref && frage.komp === komp);
    return sortItems(shown, 'pos', true);
  }

  private emit(aktion: Aktion): void {
    if (!this.destroyed.destroyed) this.do.emit(aktion);
  }
}
