/** What lies over a page, or blocks it. Forms lie over their list, menus over their content. */
const LAYERS =
  'ion-alert, ion-modal, ion-popover, app-wait-overlay, list-frame, menu-pane > :not(.page)';
/** Their second tap takes back the first. */
const TOGGLES =
  'ion-checkbox, ion-toggle, summary, button:is([aria-pressed], [aria-expanded], [role=switch], [role=checkbox])';
/** To the box inside it a label hands on each tap, as a second one. */
const HANDED_ON = 'input[type=checkbox], input[type=radio]';
/** Holds answers of which one is meant, also where the finger slips to the next one. */
const ANSWERS = '[role=group]';
/** Two taps this close in time (ms) and place (px) are one double tap. */
const TIME = 400;
const SPACE = 30;

/**
 * Keeps the second half of a double tap from the question that the first half has opened, or from the
 * page under the one that it has closed: nobody can have meant the button that happens to lie there.
 * Nor does anybody answer and take it back within a moment.
 */
export function guardDoubleTaps(): void {
  let last:
    | { tap: PointerEvent; layer?: Element | null; toggle?: Element | null; answers?: unknown }
    | undefined;
  document.addEventListener(
    'click',
    (tap) => {
      // a keyboard has no place on the screen, and neither has a click made by code
      if (!tap.detail || (tap.composedPath()[0] as Element).matches?.(HANDED_ON)) return;
      const target = tap.target instanceof Element ? tap.target : undefined;
      const [layer, toggle] = [target?.closest(LAYERS), target?.closest(TOGGLES)];
      const answers = toggle?.closest(ANSWERS);
      // an answer may also move what lies below it under the finger
      const again = !!last?.answers || (!!toggle && last?.toggle === toggle);
      if (last && (again || last.layer !== layer) && isDouble(last.tap, tap)) {
        tap.preventDefault();
        tap.stopImmediatePropagation();
      }
      last = { tap, layer, toggle, answers };
    },
    { capture: true },
  );
}

function isDouble(first: PointerEvent, second: PointerEvent): boolean {
  // a mouse counts its clicks by itself
  if (second.pointerType === 'mouse') return second.detail > 1;
  return (
    second.timeStamp - first.timeStamp < TIME &&
    Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY) < SPACE
  );
}
