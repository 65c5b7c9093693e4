import { TestBed } from '@angular/core/testing';

import { DoneMessage } from './done-message.service';

let done: DoneMessage;
beforeEach(() => {
  vi.useFakeTimers();
  done = TestBed.inject(DoneMessage);
});
afterEach(() => {
  done.clear();
  document.body.replaceChildren();
  vi.useRealTimers();
});

/** A tap on one of these, and what the bar says a moment later. */
function tap(name = 'button'): string {
  const button = document.body.appendChild(document.createElement(name));
  button.click();
  vi.advanceTimersByTime(1);
  return done.text();
}

it('stays for whoever comes back to the device, and goes when he goes on', () => {
  done.show('2 Einträge');
  vi.advanceTimersByTime(600_000);
  expect(tap('ion-alert')).toBe('2 Einträge');
  expect(tap()).toBe('');
});

it('can be read by somebody who works on something else, and takes no later one away', () => {
  done.show('2 Einträge', 5000);
  vi.advanceTimersByTime(1000);
  expect(tap()).toBe('2 Einträge');
  done.show('1 Eintrag');
  vi.advanceTimersByTime(5000);
  expect(done.text()).toBe('1 Eintrag');
});
