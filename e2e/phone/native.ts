export type PhoneKind = 'android' | 'ios';

/** What a plugin's methods are asked with is known to them alone. */
export type Methods = Readonly<Record<string, (options: never) => unknown>>;

/** The phone as its plugins see it. */
export interface System {
  readonly kind: PhoneKind;
  /** A folder of this machine in the place of the phone's storage. */
  readonly folder: string;
  /** Tells the page what one of its listeners waits for; false where nobody listens. */
  report(plugin: string, event: string, data?: object): boolean;
  /** Tells the page that the app shows when it has started anew. */
  reportLater(plugin: string, event: string, data: object): void;
  /** The address from which the page can load a file of the phone. */
  webPath(file: string): string;
}

/** How a plugin says no. */
export class Refusal extends Error {
  readonly code?: string;

  constructor(message: string, code?: string) {
    super(message);
    this.code = code;
  }
}
