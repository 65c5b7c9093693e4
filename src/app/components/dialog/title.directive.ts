import { afterNextRender, Directive, ElementRef, inject } from '@angular/core';

/** Until Ionic has drawn a title bar, which takes a few of them, it can't have the focus. */
const FRAMES = 30;

/**
 * The title of a card or dialog, as a heading. It gets the focus when the card opens, so that screen
 * readers say where the user is now and go on from there.
 */
@Directive({
  selector: 'ion-title',
  host: { role: 'heading', 'aria-level': '1', tabindex: '-1' },
})
export class TitleDirective {
  private readonly title: HTMLElement = inject(ElementRef).nativeElement;

  constructor() {
    afterNextRender(() => {
      // Before a dialog is shown, nothing in it can have the focus.
      const dialog = this.title.closest('ion-modal');
      if (!dialog) return this.focus();
      dialog.addEventListener('ionModalDidPresent', () => {
        const name = this.title.textContent.trim();
        dialog.shadowRoot?.querySelector('[role=dialog]')?.setAttribute('aria-label', name);
        this.focus();
      });
    });
  }

  private focus(): void {
    const alert = document.querySelector('ion-alert');
    if (alert) alert.addEventListener('ionAlertDidDismiss', () => setTimeout(() => this.focus()));
    else this.tryToFocus(FRAMES);
  }

  private tryToFocus(frames: number): void {
    // WebKit gives it before, and then takes it back.
    if (this.title.offsetWidth) this.title.focus({ preventScroll: true });
    if (frames && document.activeElement !== this.title)
      requestAnimationFrame(() => this.tryToFocus(frames - 1));
  }
}
