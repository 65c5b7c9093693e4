import { Injectable, type Provider } from '@angular/core';

import { Scanner } from '../app/platform/scanner';

/** A phone's scanner that sees what the test puts before it. */
@Injectable()
export class TestScanner extends Scanner {
  override readonly available = true;
  /** The next code; nothing when the user cancels, an error when the scanner fails. */
  next: string | Error | undefined;

  override async scan(): Promise<string | undefined> {
    if (this.next instanceof Error) throw this.next;
    return this.next;
  }
}

/** In a test: `scanner = TestBed.inject(Scanner) as TestScanner`. */
export function provideScanner(): Provider {
  return { provide: Scanner, useClass: TestScanner };
}
