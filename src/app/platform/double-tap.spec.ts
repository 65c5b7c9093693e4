import { guardDoubleTaps } from './double-tap';

guardDoubleTaps();

function tap(button: HTMLElement, time: number): void {
  const event = new PointerEvent('click', { bubbles: true, detail: 1, pointerType: 'touch' });
  Object.defineProperty(event, 'timeStamp', { value: time });
  button.dispatchEvent(event);
}

it('lets a double tap answer once, and a later tap take the answer back', () => {
  document.body.innerHTML = `
    <p><button aria-pressed="false"></button><button role="checkbox"></button></p>
    <p role="group"><button role="checkbox"></button><button role="checkbox"></button></p>`;
  const [pressed, ticked, level, next] = document.querySelectorAll('button');
  const heard: HTMLElement[] = [];
  document.body.addEventListener('click', ({ target }) => heard.push(target as HTMLElement));
  const cases: [string, HTMLElement[], HTMLElement[]][] = [
    ['a double tap', [pressed, pressed], [pressed]],
    ['a double tap on a box', [ticked, ticked], [ticked]],
    ['two entries of a list', [pressed, ticked], [pressed, ticked]],
    ['a finger that slips to the next answer', [level, next], [level]],
  ];
  let time = 1000;
  for (const [what, taps, wanted] of cases) {
    taps.forEach((button, i) => tap(button, time + 150 * i));
    tap(taps[0], time + 1000);
    expect(heard.splice(0), what).toEqual([...wanted, taps[0]]);
    time += 2000;
  }
});

it('keeps a double tap that closes a form from the list below it', () => {
  document.body.innerHTML = `
    <list-frame><button>home</button></list-frame>
    <list-frame><button>back</button></list-frame>`;
  const [home, back] = document.querySelectorAll('button');
  const done: string[] = [];
  for (const button of [home, back])
    button.addEventListener('click', () => done.push(button.textContent));
  tap(back, 20_000);
  tap(home, 20_150);
  expect(done).toEqual(['back']);
  tap(home, 21_000);
  expect(done).toEqual(['back', 'home']);
});
