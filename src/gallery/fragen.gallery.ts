import { Component, computed, inject, signal } from '@angular/core';
import { md5 } from 'js-md5';

import { CameraPage } from '../app/components/camera/camera.page';
import { DialogService } from '../app/components/dialog/dialog.service';
import { TippsPage } from '../app/components/tipps/tipps.page';
import type { Aktion } from '../app/pages/evaluation/questions/actions';
import {
  CategoriesComponent,
  type Kategorie,
} from '../app/pages/evaluation/questions/categories.component';
import { FragenComponent } from '../app/pages/evaluation/questions/fragen.component';
import { Store } from '../app/platform/store';
import { DbService } from '../app/services/db/db.service';
import { insertMany, qb } from '../app/services/db/statements';
import { type Evaluated, picturesOf, saveAnswer } from '../app/services/evaluation/answers/answers';
import { type Frage, newFrage } from '../app/services/evaluation/answers/question';
import { type EvaluationKind, EVALUATIONS } from '../app/services/evaluation/checks/kinds';
import { ServerConnection } from '../app/services/server/connection';
import { live } from '../app/services/state/live';
import { row } from '../testing/rows';
import { GalleryFrameComponent } from './gallery-frame.component';

const CHECK = 8;
const NAMES = [
  'Ist der Boden sauber und trocken?',
  'Sind alle Einrichtungsgegenstände einschließlich der Heizkörper, Fensterbänke, Türzargen und Sockelleisten frei von Staub, Spinnweben und Griffspuren?',
  'Sind die Abfallbehälter geleert?',
  'Ist der Fluchtweg frei?',
  'Leuchtet die Sicherheitsbeleuchtung?',
  'Sind Seife, Papier und Handtücher aufgefüllt?',
];
const SCALES = {
  traffic: ['#b00020', '#e65100', '#f9a825', '#2e7d32'],
  six: ['#7f0000', '#b00020', '#e65100', '#f9a825', '#7cb342', '#2e7d32'],
  eleven: Array.from({ length: 11 }, (_, i) => `hsl(${i * 12} 75% 45%)`),
};

const ELEMENTS: Record<EvaluationKind, Pick<Evaluated, 'itemtyp' | 'itemref' | 'itemkompref'>> = {
  qs: { itemtyp: '', itemref: 0, itemkompref: -1 },
  fk: { itemtyp: '', itemref: 0, itemkompref: -1 },
  rb: { itemtyp: 'raum_id', itemref: 64, itemkompref: 9 },
  tb: { itemtyp: 'teil_id', itemref: 7, itemkompref: 9 },
  qc: { itemtyp: 'raum_id', itemref: 64, itemkompref: 9 },
  qcn: { itemtyp: 'anlage_id', itemref: 5, itemkompref: 9 },
  zb: { itemtyp: 'anlage_id', itemref: 5, itemkompref: 9 },
};

/** A small evaluation page: what its eight big sisters do with the box, in one category. */
@Component({
  selector: 'gallery-fragen',
  imports: [CategoriesComponent, FragenComponent, GalleryFrameComponent],
  template: `
    <gallery-frame titel="Questions">
      <p>
        <select aria-label="Evaluation" #kind (change)="show(kind.value)">
          @for (each of kinds; track each) {
            <option>{{ each }}</option>
          }
        </select>
        <select aria-label="Answers" #answers (change)="answer.set(answers.value)">
          @for (each of ['six', 'traffic', 'eleven', 'yes/no', 'number']; track each) {
            <option>{{ each }}</option>
          }
        </select>
        <button (click)="many.set(!many()); show(typ())">100 questions</button>
        <button (click)="strict.set(!strict())">Photo and remark duty, not relevant</button>
      </p>
      @for (level of [1, 2, 3]; track level) {
        <cat-box [kategorien]="categories" [level]="level" (do)="katref.set($event.id)" />
      }
      <cat-box [kategorien]="[]" />
      @if (ready()) {
        <fragen-box
          [typ]="typ()"
          [check]="CHECK"
          [fragen]="fragen()"
          [katref]="katref()"
          [itemtyp]="element().itemtyp"
          [itemref]="element().itemref"
          [itemkompref]="element().itemkompref"
          [variant]="variant()"
          [jein]="answer() === 'yes/no'"
          [fehlercheck]="answer() === 'number'"
          [ohnenull]="strict() ? 1 : 0"
          [relevant]="strict() && typ() === 'qs'"
          relevant_text="nicht relevant"
          relevant_color="#d9d9d9"
          [qsfotobemerkungverpflichten]="strict()"
          [sto]="true"
          (do)="fragenaktionen($event)"
        />
      }
      <pre>{{ stored() }}</pre>
    </gallery-frame>
  `,
})
export class FragenGallery {
  private readonly connection = inject(ServerConnection);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly store = inject(Store);

  protected readonly CHECK = CHECK;
  protected readonly ready = signal(false);
  protected readonly kinds = Object.keys(EVALUATIONS);
  protected readonly typ = signal<EvaluationKind>('qs');
  protected readonly answer = signal('six');
  protected readonly many = signal(false);
  protected readonly strict = signal(false);
  protected readonly katref = signal(1);
  protected readonly fragen = signal<readonly Frage[]>([]);
  protected readonly stored = signal('');

  protected readonly element = computed(() => ELEMENTS[this.typ()]);
  protected readonly variant = computed(() => {
    const colours = SCALES[this.answer() as 'six'] ?? SCALES.six;
    return colours.map((color, i) => ({ color, pflicht: i < 2 ? 1 : 0 }));
  });
  protected readonly categories: Kategorie[] = [
    live({ id: 1, name: 'Unterhaltsreinigung', dname: '[Haus A]', cls: 'rc', komp: -1 }),
    live({ id: 2, name: 'Treppenhäuser, Flure und Aufzüge aller Geschosse', cls: 'yc' }),
    live({ id: 3, name: 'Sanitärräume', cls: 'gc' }),
  ];

  constructor() {
    void this.start();
  }

  protected show(typ: string): void {
    this.typ.set(typ as EvaluationKind);
    const komp = this.element().itemkompref;
    const length = this.many() ? 100 : NAMES.length;
    this.fragen.set(
      Array.from({ length }, (_, i) =>
        newFrage({
          id: i + 1,
          name: NAMES[i % NAMES.length],
          ref: i < 6 || this.many() ? 1 : 2,
          komp,
          pos: 100 + i,
          pf: i === 0 ? 1 : 0,
          fpf: i === 2 ? 1 : 0,
          kommentar: i % 4 ? '' : 'Sichtprüfung genügt.',
          disabled: i === 3,
          sto: i === 1 ? 2 : 0,
        }),
      ),
    );
  }

  protected async fragenaktionen({ funktion, frage }: Aktion): Promise<void> {
    if (funktion === 'update') return this.list();
    if (funktion === 'showtipp') void this.dialogs.openDialog(TippsPage, { frage, farbe: 'qs' });
    const evaluated: Evaluated = {
      ...this.element(),
      typ: this.typ(),
      check: CHECK,
      katref: this.katref(),
      objekt_id: 3,
    };
    if (funktion === 'photo') {
      const closed = await this.dialogs.openDialog(CameraPage, picturesOf(evaluated, frage));
      if (closed) frage.bilder = closed.bilder;
    }
    if (funktion === 'bm') frage.bemerkung = frage.bemerkung ? '' : 'Kalkflecken';
    if (funktion === 'tfrage') {
      frage.id += 1000;
      this.fragen.update((all) => [...all]);
    }
    if (funktion === 'deakt') frage.disabled = !frage.disabled;
    if (funktion === 'updateFrage' || funktion === 'photo' || funktion === 'bm')
      await saveAnswer(this.db, evaluated, frage);
    await this.list();
  }

  /** The rows in the database, the answered ones in full. */
  private async list(): Promise<void> {
    const { table } = EVALUATIONS[this.typ()].answers;
    const { rows } = await this.db.query(qb.selectFrom(table as 'vrk_audit_questions').selectAll());
    const answered = rows.filter(({ punkte, jein }) => punkte >= 0 || jein);
    this.stored.set([`${rows.length} rows`, ...answered.map((a) => JSON.stringify(a))].join('\n'));
  }

  private async start(): Promise<void> {
    await this.db.createMissing();
    await this.db.querybatch([
      ...Object.values(EVALUATIONS).map(({ answers }) => qb.deleteFrom(answers.table)),
      qb.deleteFrom('vrk_questions'),
      qb.deleteFrom('vrk_questions_tipps'),
      insertMany('vrk_questions', [row('vrk_questions', { id: 1 })]),
      insertMany('vrk_questions_tipps', [
        {
          id: 1,
          quest_id: 1,
          name: 'Boden beurteilen',
          beschreibung:
            'Auch Ecken und Sockelleisten ansehen.\nNasse Stellen gelten als nicht trocken.',
          files: JSON.stringify([{ file: 'Boden beurteilen.pdf' }, { file: 'Beispiel.png' }]),
        },
        { id: 2, quest_id: 1, name: 'Nach der Reinigung', beschreibung: '15 Minuten warten.' },
      ]),
    ]);
    this.show('qs');
    this.ready.set(true);
    const url = 'http://localhost:4200';
    const { token } = await this.connection.signIn(url, 'krause', md5('werkstatt'));
    await this.store.set('serverurl', url);
    await this.store.set('token', token);
  }
}
