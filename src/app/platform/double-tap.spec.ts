import { guardDoubleTaps } from './double-tap';

guardDoubleTaps();

function tap(button: HTMLElement, time: number): void {
  const event = new PointerEvent('click', { bubbles: true, detail: 1, pointerType: 'touch' });
  Object.defineProperty(event, 'timeStamp', { value: time });
  button.dispatchEvent(event);
}

it('lets a double tap answer once, and a later tap take the answer back', () => {
  document.body.innerHTML = '<button aria-pressed="false">ja</button>';
  const button = document.querySelector('button')!;
  let taps = 0;
  button.addEventListener('click', () => taps++);
  const tapAt = (time: number) => {
    tap(button, time);
    return taps;
  };
  expect([1000, 1150, 2000].map(tapAt)).toEqual([1, 1, 2]);
});

it('keeps a double tap that closes a form from the list below it', () => {
  document.body.innerHTML = `
    <list-frame><button>home</button></list-frame>
    <list-frame><button>back</button></list-frame>`;
  const [home, back] = document.querySelectorAll('button');
  const done: string[] = [];
  for (const button of [home, back])
    button.addEventListener('click', () => done.push(button.textContent));
  tap(back, 5000);
  tap(home, 5150);
  expect(done).toEqual(['back']);
  tap(home, 6000);
  expect(done).toEqual(['back', 'home']);
});
