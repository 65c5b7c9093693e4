import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  contentChild,
  DestroyRef,
  ElementRef,
  inject,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import { VirtualForDirective } from './virtual-for.directive';

/** Drawn above and below what is in view, so that a quick swipe meets no gap. */
const MARGIN = 600;
const FIRST_GUESS = 60;

/** The row at the top edge among those that were there, and how much of it lies above. */
export interface ListPlace<Row extends object = object> {
  readonly rows: readonly Row[];
  readonly index: number;
  readonly above: number;
}

const TOP = { rows: [], index: 0, above: 0 };

/**
 * Draws only the rows in view, each as high as its content. Scrolls by itself and takes the height
 * that it is given. Each row is one element without an outer margin:
 *
 *     <virtual-list><div *virtualFor="let row of rows(); key: idOf">…</div></virtual-list>
 *
 * A row that comes back as the same object keeps its measured height. What is marked `pinned` stays
 * at the top edge, over the rows.
 */
@Component({
  selector: 'virtual-list',
  imports: [NgTemplateOutlet],
  template: `
    <div class="pinned"><ng-content select="[pinned]" /></div>
    <div [style.height.px]="tops()[rows().length]">
      <div #drawn [style.transform]="'translateY(' + tops()[range().start] + 'px)'">
        @for (row of shown(); track key()(row)) {
          <ng-container
            [ngTemplateOutlet]="content().template"
            [ngTemplateOutletContext]="{ $implicit: row }"
          />
        }
      </div>
    </div>
  `,
  styles: `
    :host {
      display: block;
      overflow: hidden auto;
      overscroll-behavior: contain;
      overflow-anchor: none;
    }
    .pinned {
      position: sticky;
      top: 0;
      z-index: 1;
      height: 0;
    }
  `,
  host: { '(scroll)': 'look()' },
})
export class VirtualListComponent<Row extends object> {
  protected readonly content = contentChild.required<VirtualForDirective<Row>>(VirtualForDirective);
  protected readonly rows = computed(() => this.content().virtualForOf());
  protected readonly key = computed(() => this.content().virtualForKey() ?? ((row: Row) => row));
  private readonly drawn = viewChild.required<ElementRef<HTMLElement>>('drawn');
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  private readonly view = signal({ top: 0, height: 0 });
  /** What is read. Set it to go back there, also among other rows. */
  readonly place = signal<ListPlace<Row>>(TOP);
  private heights = new WeakMap<Row, number>();
  private guess = 0;
  private readonly measured = signal(0);

  /** Where each row begins, and at the end where the last one ends. */
  protected readonly tops = computed(() => {
    this.measured();
    const rows = this.rows();
    const tops = new Float64Array(rows.length + 1);
    const guess = this.guess || FIRST_GUESS;
    for (let i = 0; i < rows.length; i++)
      tops[i + 1] = tops[i] + (this.heights.get(rows[i]) ?? guess);
    return tops;
  });

  protected readonly range = computed(
    () => {
      const { top, height } = this.view();
      const end = this.rowAt(top + height + MARGIN) + 1;
      return { start: this.rowAt(top - MARGIN), end };
    },
    { equal: (a, b) => a.start === b.start && a.end === b.end },
  );

  protected readonly shown = computed(() =>
    this.rows().slice(this.range().start, this.range().end),
  );

  constructor() {
    afterRenderEffect(() => {
      this.shown();
      untracked(() => this.measure());
    });
    afterRenderEffect(() => {
      const rows = this.rows();
      const place = this.place();
      if (place.rows !== rows && this.content().virtualForKey()) untracked(() => this.goTo(place));
    });

    // Rows may grow after they were drawn; a new width makes all known heights worthless.
    let width = 0;
    const resized = new ResizeObserver(() => {
      // Another page lies over this one.
      if (!this.host.clientHeight) return;
      if (width !== this.host.clientWidth) this.heights = new WeakMap();
      width = this.host.clientWidth;
      this.look();
      this.measure();
    });
    afterNextRender(() => {
      resized.observe(this.host);
      resized.observe(this.drawn().nativeElement);
    });
    inject(DestroyRef).onDestroy(() => resized.disconnect());
  }

  toTop(): void {
    if (!untracked(this.view).top) return;
    this.host.scrollTop = 0;
    this.look();
  }

  /** Scrolls only as long as the row is out of sight. */
  reveal(row: Row): void {
    const index = this.rows().indexOf(row);
    const [top, bottom] = [this.tops()[index], this.tops()[index + 1]];
    const { scrollTop, clientHeight } = this.host;
    if (index < 0 || (top >= scrollTop && bottom <= scrollTop + clientHeight)) return;
    this.host.scrollTop = top - clientHeight / 3;
    this.look();
  }

  protected look(): void {
    const top = this.host.scrollTop;
    this.view.set({ top, height: this.host.clientHeight });
    const index = this.rowAt(top);
    this.place.set(top ? { rows: this.rows(), index, above: top - this.tops()[index] } : TOP);
  }

  /** If the row is gone, to the next one before it that is still there. */
  private goTo({ rows, index, above }: ListPlace<Row>): void {
    const key = this.key();
    const now = new Map(this.rows().map((row, i) => [key(row), i]));
    let nearest = index;
    while (rows[nearest] && !now.has(key(rows[nearest]))) nearest--;
    const found = rows[nearest] && now.get(key(rows[nearest]));
    const top = found === undefined ? 0 : this.tops()[found] + (nearest === index ? above : 0);
    if (top !== this.host.scrollTop) this.host.scrollTop = top;
    this.look();
  }

  private measure(): void {
    const { start, end } = this.range();
    const elements = this.drawn().nativeElement.children;
    // Between a change and its drawing the elements belong to other rows.
    if (!this.host.clientHeight || elements.length !== end - start) return;

    const rows = this.rows();
    let changed = false;
    for (let i = start; i < end; i++) {
      const { height } = elements[i - start].getBoundingClientRect();
      // A component that is still being drawn has no height yet.
      if (!height || this.heights.get(rows[i]) === height) continue;
      this.heights.set(rows[i], height);
      changed = true;
    }
    if (!changed) return;

    // What is read stays in its place, whatever turned out higher or lower above it.
    const first = this.rowAt(this.host.scrollTop);
    const before = this.tops()[first];
    this.guess ||= this.drawn().nativeElement.offsetHeight / (end - start);
    this.measured.update((count) => count + 1);
    const shift = this.tops()[first] - before;
    if (shift) this.host.scrollTop += shift;
  }

  /** The row that covers this height; the first or last one beyond the ends. */
  private rowAt(height: number): number {
    const tops = this.tops();
    let low = 0;
    let high = tops.length - 1;
    while (low < high - 1) {
      const middle = (low + high) >> 1;
      if (tops[middle] <= height) low = middle;
      else high = middle;
    }
    return low;
  }
}
