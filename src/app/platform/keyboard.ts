import { Capacitor } from '@capacitor/core';

/** Does it lie over the page? Elsewhere the page makes room for it, also in an iPhone's shell. */
export const keyboardCovers =
  !Capacitor.isNativePlatform() && !navigator.userAgent.includes('Android');

/**
 * While the keyboard takes its part of the screen `<html>` has the class "keyboard", and the field that
 * is typed into stays in view, with its suggestions. Bars that give way must not go by the focus: they
 * would come back under the finger that taps the next button.
 */
export function watchKeyboard(): void {
  const page = document.documentElement;
  let height = innerHeight;
  addEventListener('resize', () => {
    const field = document.activeElement;
    const typing = !!field?.matches('input, textarea');
    if (innerHeight !== height) page.classList.toggle('keyboard', typing && innerHeight < height);
    height = innerHeight;
    if (typing) (field!.closest('suggest-field') ?? field!).scrollIntoView({ block: 'nearest' });
  });
  // Safari lays the keyboard over the page, which stays as high as it was.
  const seen = window.visualViewport;
  seen?.addEventListener('resize', () => {
    const covered = Math.max(0, Math.round(innerHeight - seen.height * seen.scale));
    page.style.setProperty('--keyboard', `${covered}px`);
  });
}
