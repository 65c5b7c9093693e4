import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { type Db, DbService } from '../../services/db/db.service';
import type { ElementKind } from '../../services/elements/kinds';
import { isUnclear } from '../../services/formats/numbers';
import { log } from '../../services/log';
import { live } from '../../services/state/live';
import { ToolsService } from '../../services/state/tools.service';
import { loadSpez, saveSpez } from './spez-data';
import { NO_GROUP, type SpezEntry, storedText } from './spez-entry';
import { SpezcontentComponent } from './spezcontent.component';

/**
 * The user-defined fields of one element, for the end of its form:
 *
 *     <spez-liste typ="raeume" [targetid]="room().id" [spezliste]="category().spezraeume" />
 *
 * The form saves its record first and the fields under its id after that, through `saveSpez`. A new
 * record has the id 0 until then: it takes its new id after `saved`, not before, or the fields load anew
 * and what was typed is gone.
 */
@Component({
  selector: 'spez-liste',
  imports: [NgTemplateOutlet, SpezcontentComponent, TranslatePipe],
  templateUrl: './spezifikationen.component.html',
  styleUrl: './spezifikationen.component.css',
})
export class SpezifikationenComponent {
  private readonly db = inject(DbService);

  readonly typ = input.required<ElementKind>();
  /** 0 for a record that isn't saved yet. */
  readonly targetid = input.required<number>();
  /** What the element's category says about its fields: their ids, separated by commas. */
  readonly spezliste = input<string | null>('');
  /** They are only shown. */
  readonly istdisable = input(false);
  private readonly isAdmin = inject(ToolsService).isAdmin;
  protected readonly disabled = computed(() => this.istdisable() || !this.isAdmin());

  /** The fields as they stand on the screen. */
  readonly spez = signal<readonly SpezEntry[]>([]);

  /** Where the values lie now: after a save that's the new id. */
  private readonly target = linkedSignal(() => this.targetid());
  private element = '';
  /** All fields the element has had on the screen: a wrong category and back, and nothing is lost. */
  private readonly entries = new Map<number, SpezEntry>();
  /** What the database holds of them. */
  private readonly stored = new WeakMap<SpezEntry, string | undefined>();
  /** What `saveSpez` has written last: should the form's transaction fail later on, it isn't stored. */
  private written: readonly (readonly [SpezEntry, string | undefined])[] = [];
  private loads = 0;
  /** What the fields are to hold once they are here, by their ids. */
  private readonly typed = new Map<number, unknown>();

  protected readonly gruppen = computed(() => {
    const spez = this.spez();
    const names = new Set(spez.map(({ gruppe }) => gruppe));
    return Array.from(names, (name) => ({ name, spez: spez.filter((s) => s.gruppe === name) }));
  });
  protected readonly NO_GROUP = NO_GROUP;

  constructor() {
    effect(() => {
      const element = elementOf(this.typ(), this.targetid());
      const spezliste = this.spezliste() ?? '';
      if (element !== this.element) {
        this.element = element;
        this.entries.clear();
        this.spez.set([]);
      }
      untracked(() => void this.loadSpez(spezliste));
    });
  }

  /**
   * Writes the fields as they are at this moment, also within a transaction of the form's, which calls
   * `saved` once that has ended well. Those that the element has already stay as they are stored where
   * nobody has touched them.
   */
  async saveSpez(newtargetid: number, tx?: Db): Promise<true> {
    const target = this.target();
    const entries = newtargetid === target ? this.touched() : this.spez();
    const written = entries.map((entry) => [entry, storedText(entry)] as const);
    try {
      await saveSpez(tx ?? this.db, this.typ(), entries, target, newtargetid);
    } catch (error) {
      log('saveSpez', error);
      throw error;
    }
    this.written = written;
    // The form may show another element by now.
    if (!tx && this.target() === target) this.settle(newtargetid);
    return true;
  }

  /** The transaction with `saveSpez` has ended well; a new element has this id now. */
  saved(targetid: number): void {
    this.settle(targetid);
    this.renumber(targetid);
  }

  /** What is stored by now takes the place of all that is shown. */
  reload(): Promise<void> {
    this.entries.clear();
    return this.loadSpez(this.spezliste() ?? '');
  }

  /** Before an upload's new id for the element reaches `targetid`: what was entered stays. */
  renumber(targetid: number): void {
    this.element = elementOf(this.typ(), targetid);
  }

  /** The fields with what was entered here. */
  touched(): readonly SpezEntry[] {
    return this.spez().filter((entry) => storedText(entry) !== this.stored.get(entry));
  }

  /** Was anything entered that `saveSpez` has yet to write? */
  changed(): boolean {
    return this.touched().length > 0;
  }

  /** That, by the ids of the fields. */
  entered(): Record<number, unknown> {
    return Object.fromEntries(this.touched().map(({ id, value }) => [id, value]));
  }

  /** Puts it into the fields again. */
  enter(values: Readonly<Record<number, unknown>>): void {
    for (const [id, value] of Object.entries(values))
      // before an update a number field may have held what was typed with its possible meanings
      this.typed.set(Number(id), isUnclear(value) ? value.typed : value);
    for (const entry of this.entries.values()) this.fill(entry);
  }

  private settle(targetid: number): void {
    for (const [entry, text] of this.written) this.stored.set(entry, text);
    this.target.set(targetid);
  }

  private fill(entry: SpezEntry): void {
    if (this.typed.has(entry.id)) entry.value = this.typed.get(entry.id) as SpezEntry['value'];
    this.typed.delete(entry.id);
  }

  private async loadSpez(spezliste: string): Promise<void> {
    const load = ++this.loads;
    let spez: SpezEntry[] = [];
    try {
      spez = await loadSpez(this.db, this.typ(), this.target(), spezliste);
    } catch (error) {
      log('loadSpez', error);
      throw error;
    } finally {
      if (load === this.loads) this.show(spez);
    }
  }

  private show(spez: readonly SpezEntry[]): void {
    this.spez.set(
      spez.map((loaded) => {
        const entry = this.entries.get(loaded.id) ?? live(loaded);
        if (!this.entries.has(entry.id)) this.stored.set(entry, storedText(entry));
        this.entries.set(entry.id, entry);
        this.fill(entry);
        return entry;
      }),
    );
  }
}

function elementOf(typ: ElementKind, targetid: number): string {
  return `${typ} ${targetid}`;
}
