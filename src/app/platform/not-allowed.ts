/** What a phone lets an app use only with the user's permission. */
type Permitted = 'camera' | 'photos' | 'bluetooth' | 'nearby';

/** The user has refused it. The phone's own words for it are English. */
export class NotAllowed extends Error {
  override readonly name = 'NotAllowed';
  readonly what: Permitted;

  constructor(what: Permitted, cause: unknown) {
    super(what, { cause });
    this.what = what;
  }
}
