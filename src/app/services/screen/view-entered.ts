import { afterNextRender, DestroyRef, ElementRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { fromEvent } from 'rxjs';

/**
 * Does the work whenever the page around a component comes into view again. One of the tabs hears
 * nothing when these do: it names them.
 */
export function onViewEntered(work: () => unknown, around = '.ion-page'): void {
  const element: HTMLElement = inject(ElementRef).nativeElement;
  const destroyed = inject(DestroyRef);
  afterNextRender(() => {
    const page = element.closest(around);
    if (page)
      fromEvent(page, 'ionViewWillEnter').pipe(takeUntilDestroyed(destroyed)).subscribe(work);
  });
}
