/**
 * Call it when an overlay has closed. Under overlays Ionic hides the page from screen readers, and
 * leaves it hidden when two of them have closed at the same time.
 */
export function revealPage(): void {
  const overlays = ['ion-alert', 'ion-modal', 'ion-popover'];
  const open = overlays.map((overlay) => `${overlay}:not(.overlay-hidden)`).join();
  if (!document.querySelector(open))
    document.querySelector('ion-router-outlet')?.removeAttribute('aria-hidden');
}
