import { guardDoubleTaps } from './double-tap';

guardDoubleTaps();

let time = 0;
/** What lies under the finger that has tapped. */
let below: Element;
document.elementFromPoint = () => below;

function tap(button: Element, timeStamp: number): void {
  const event = new PointerEvent('click', { bubbles: true, detail: 1, pointerType: 'touch' });
  Object.defineProperty(event, 'timeStamp', { value: timeStamp });
  button.dispatchEvent(event);
}

it('lets a double tap do what its first half means, and a later tap take that back', () => {
  document.body.innerHTML = `
    <button aria-pressed="false"></button>
    <button role="checkbox"></button>
    <p role="group"><button role="checkbox"></button><button role="checkbox"></button></p>
    <ion-checkbox><input type="checkbox" /></ion-checkbox>
    <button>next</button>
    <button onclick="this.textContent = 'save'">create</button>`;
  const [pressed, ticked, level, slipped, toolkit, inside, next, create] =
    document.body.querySelectorAll('button, ion-checkbox, input');
  const heard: unknown[] = [];
  document.body.addEventListener('click', ({ target }) => heard.push(target));
  const cases: [what: string, taps: Element[], below: Element, heard: Element[]][] = [
    ['an answer', [pressed, pressed], pressed, [pressed]],
    ['a box', [ticked, ticked], ticked, [ticked]],
    ['a box of the toolkit', [toolkit, toolkit], toolkit, [toolkit]],
    ['a tap that a label hands on', [toolkit, inside], toolkit, [toolkit, inside]],
    ['two entries of a list', [pressed, ticked], pressed, [pressed, ticked]],
    ['a finger that slips to the next answer', [level, slipped], level, [level]],
    ['two steps', [next, next], next, [next, next]],
    ['what does something else since the first tap', [create, create], create, [create]],
    ['what lies there since the first tap', [next, ticked], ticked, [next]],
    ['a third tap on it', [ticked, next, next], next, [ticked]],
  ];
  for (const [what, taps, found, wanted] of cases) {
    time += 10_000;
    below = found;
    taps.forEach((button, i) => tap(button, time + 150 * i));
    tap(taps[0], time + 1000);
    expect(heard.splice(0), what).toEqual([...wanted, taps[0]]);
  }
});
