import { guardDoubleTaps } from './double-tap';

it('lets a double tap answer once, and a later tap take the answer back', () => {
  guardDoubleTaps();
  document.body.innerHTML = '<button aria-pressed="false">ja</button>';
  const button = document.querySelector('button')!;
  let taps = 0;
  button.addEventListener('click', () => taps++);
  const tapAt = (time: number) => {
    const tap = new PointerEvent('click', { bubbles: true, detail: 1, pointerType: 'touch' });
    Object.defineProperty(tap, 'timeStamp', { value: time });
    button.dispatchEvent(tap);
    return taps;
  };
  expect([1000, 1150, 2000].map(tapAt)).toEqual([1, 1, 2]);
});
