/**
 * While the keyboard takes its part of the screen `<html>` has the class "keyboard", and the field that
 * is typed into stays in view. Bars that give way must not go by the focus: they would come back under
 * the finger that taps the next button.
 */
export function watchKeyboard(): void {
  let height = innerHeight;
  addEventListener('resize', () => {
    const field = document.activeElement;
    const typing = !!field?.matches('input, textarea');
    if (innerHeight !== height)
      document.documentElement.classList.toggle('keyboard', typing && innerHeight < height);
    height = innerHeight;
    if (typing) field!.scrollIntoView({ block: 'nearest' });
  });
}
