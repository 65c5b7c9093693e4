import { afterNextRender, DestroyRef, ElementRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { fromEvent } from 'rxjs';

/** Does the work whenever the page around a component comes into view again. */
export function onViewEntered(work: () => unknown): void {
  const element: HTMLElement = inject(ElementRef).nativeElement;
  const destroyed = inject(DestroyRef);
  afterNextRender(() => {
    const page = element.closest('.ion-page');
    if (page)
      fromEvent(page, 'ionViewWillEnter').pipe(takeUntilDestroyed(destroyed)).subscribe(work);
  });
}
