import type { ServerConnection } from '../server/connection';

/**
 * The answer to a picture has no form to check, so the login is checked before each: for the next one
 * while this one is on its way.
 */
export class LoginChecks {
  readonly #connection: ServerConnection;
  readonly #signal: AbortSignal;
  #ahead?: Promise<boolean>;

  constructor(connection: ServerConnection, signal: AbortSignal) {
    this.#connection = connection;
    this.#signal = signal;
  }

  /** Completes when a picture may go; fails as `checkConn` does. */
  async passed(): Promise<void> {
    const ahead = this.#ahead;
    this.forget();
    // a picture may have kept the line from it
    if (!(await ahead)) await this.#connection.checkConn(this.#signal);
  }

  ahead(): void {
    this.#ahead = this.#connection.checkConn(this.#signal).then(
      () => true,
      () => false,
    );
  }

  /** After a failure, which may be due to the login. */
  forget(): void {
    this.#ahead = undefined;
  }
}
