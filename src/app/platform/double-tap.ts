/** What is tapped as a whole. */
const BUTTONS = 'button, summary, ion-button, ion-checkbox, ion-toggle';
/** Their second tap takes back the first. */
const TOGGLES =
  'summary, ion-checkbox, ion-toggle, [aria-pressed], [aria-expanded], [role=switch], [role=checkbox]';
/** Holds answers of which one is meant, also where the finger slips to the next one. */
const ANSWERS = '[role=group]';
/** To the box inside it a label hands on each tap, as a second one. */
const HANDED_ON = 'input[type=checkbox], input[type=radio]';
/** Two taps this close in time (ms) and place (px) are one double tap. */
const TIME = 400;
const SPACE = 30;

interface Tap {
  readonly event: PointerEvent;
  readonly button: Element;
  readonly name: string | null;
}

/** Keeps the second half of a double tap from what nobody can have meant. */
export function guardDoubleTaps(): void {
  let last: Tap | undefined;
  document.addEventListener(
    'click',
    (event) => {
      const target = event.target as Element;
      // a keyboard has no place on the screen, and neither has a click made by code
      if (!event.detail || (event.composedPath()[0] as Element).matches(HANDED_ON)) return;
      const button = target.closest(BUTTONS) ?? target;
      const tap = { event, button, name: button.textContent };
      if (last && isDouble(last.event, event) && !isMeant(last, tap)) {
        event.preventDefault();
        event.stopImmediatePropagation();
        // a third tap isn't meant for it either
        last = { ...last, event };
      } else last = tap;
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

function isMeant({ event, button, name }: Tap, second: Tap): boolean {
  // The first tap has opened a question over the button, closed the form that it was in, or moved it:
  // whatever lies there now just happens to.
  if (!button.contains(document.elementFromPoint(event.clientX, event.clientY))) return false;
  // nobody answers and takes it back within a moment, or saves again what "create" has just stored
  if (second.button === button) return !button.matches(TOGGLES) && second.name === name;
  const answers = button.closest(ANSWERS);
  return !answers || second.button.closest(ANSWERS) !== answers;
}
