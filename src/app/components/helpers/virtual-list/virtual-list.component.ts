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

/**
 * Draws only the rows in view, each as high as its content. Scrolls by itself and takes the height
 * that it is given. Each row is one element without an outer margin:
 *
 *     <virtual-list><div *virtualFor="let row of rows()">…</div></virtual-list>
 *
 * A row that comes back as the same object keeps its measured height.
 */
@Component({
  selector: 'virtual-list',
  imports: [NgTemplateOutlet],
  template: `
    <div [style.height.px]="tops()[rows().length]">
      <div #drawn [style.transform]="'translateY(' + tops()[range().start] + 'px)'">
        @for (row of shown(); track row) {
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
  `,
  host: { '(scroll)': 'look()' },
})
export class VirtualListComponent<Row extends object> {
  protected readonly content = contentChild.required<VirtualForDirective<Row>>(VirtualForDirective);
  protected readonly rows = computed(() => this.content().virtualForOf());
  private readonly drawn = viewChild.required<ElementRef<HTMLElement>>('drawn');
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  private readonly view = signal({ top: 0, height: 0 });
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

    // Rows may grow after they were drawn; a new width makes all known heights worthless.
    let width = 0;
    const resized = new ResizeObserver(() => {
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

  protected look(): void {
    this.view.set({ top: this.host.scrollTop, height: this.host.clientHeight });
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
