import { Directive, inject, input, TemplateRef } from '@angular/core';

interface Context<Row> {
  $implicit: Row;
}

/** One row of a `virtual-list`, and the rows themselves. */
@Directive({ selector: '[virtualFor][virtualForOf]' })
export class VirtualForDirective<Row extends object> {
  readonly virtualForOf = input.required<readonly Row[]>();
  /** What a row is known by when it was read anew; with it, a changed list stays where it is read. */
  readonly virtualForKey = input<(row: Row) => unknown>();

  readonly template = inject<TemplateRef<Context<Row>>>(TemplateRef);

  static ngTemplateContextGuard<Row extends object>(
    _directive: VirtualForDirective<Row>,
    context: unknown,
  ): context is Context<Row> {
    return context !== null;
  }
}
