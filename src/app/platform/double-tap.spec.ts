import { guardDoubleTaps } from './double-tap';

guardDoubleTaps();

let time = 0;
beforeEach(() => (time += 100_000));

function tap(button: HTMLElement, timeStamp: number): void {
  const event = new PointerEvent('click', { bubbles: true, detail: 1, pointerType: 'touch' });
  Object.defineProperty(event, 'timeStamp', { value: timeStamp });
  button.dispatchEvent(event);
}

it('lets a double tap answer once, and a later tap take the answer back', () => {
  document.body.innerHTML = `
    <p><button aria-pressed="false"></button><button role="checkbox"></button></p>
    <p role="group"><button role="checkbox"></button><button role="checkbox"></button></p>
    <ion-checkbox><input type="checkbox" /></ion-checkbox>`;
  const [pressed, ticked, level, next] = document.querySelectorAll('button');
  const toolkit = document.querySelector<HTMLElement>('ion-checkbox')!;
  const inside = document.querySelector('input')!;
  const heard: HTMLElement[] = [];
  document.body.addEventListener('click', ({ target }) => heard.push(target as HTMLElement));
  const cases: [string, HTMLElement[], HTMLElement[]][] = [
    ['a double tap', [pressed, pressed], [pressed]],
    ['a double tap on a box', [ticked, ticked], [ticked]],
    ['a double tap on a box of the toolkit', [toolkit, toolkit], [toolkit]],
    ['a tap that a label hands on', [toolkit, inside], [toolkit, inside]],
    ['two entries of a list', [pressed, ticked], [pressed, ticked]],
    ['a finger that slips to the next answer', [level, next], [level]],
  ];
  for (const [what, taps, wanted] of cases) {
    taps.forEach((button, i) => tap(button, time + 150 * i));
    tap(taps[0], time + 1000);
    expect(heard.splice(0), what).toEqual([...wanted, taps[0]]);
    time += 2000;
  }
});

it.each([
  [
    'a form from the list below it',
    `<list-frame><button>below</button></list-frame>
    <list-frame><button>closes</button></list-frame>`,
  ],
  [
    'a menu from the questions below it',
    `<menu-pane>
      <div class="page"><button>below</button></div>
      <aside><button>closes</button></aside>
    </menu-pane>`,
  ],
])('keeps a double tap that closes %s', (_, markup) => {
  document.body.innerHTML = markup;
  const [below, closes] = document.querySelectorAll('button');
  const done: string[] = [];
  for (const button of [below, closes])
    button.addEventListener('click', () => done.push(button.textContent));
  tap(closes, time);
  tap(below, time + 150);
  expect(done).toEqual(['closes']);
  tap(below, time + 1000);
  expect(done).toEqual(['closes', 'below']);
});
