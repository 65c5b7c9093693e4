import {
  afterNextRender,
  Directive,
  effect,
  ElementRef,
  inject,
  Injector,
  input,
} from '@angular/core';

/** When a card is no longer covered, the focus is again where it was, or else on the title. */
@Directive({ host: { '(focusin)': 'note($event)' } })
export class KeptFocusDirective {
  private readonly card: HTMLElement = inject(ElementRef).nativeElement;

  /** Another card lies over this one. */
  readonly covered = input(false);

  private last?: HTMLElement;

  constructor() {
    const injector = inject(Injector);
    let was = false;
    effect(() => {
      const covered = this.covered();
      if (was && !covered) afterNextRender(() => this.focus(), { injector });
      was = covered;
    });
  }

  protected note(event: FocusEvent): void {
    this.last = event.composedPath()[0] as HTMLElement;
  }

  private focus(): void {
    // A text field would open the keyboard.
    const old = this.last?.isConnected && !this.last.matches('input, textarea') && this.last;
    (old || this.card.querySelector<HTMLElement>('ion-title'))?.focus({ preventScroll: true });
  }
}
