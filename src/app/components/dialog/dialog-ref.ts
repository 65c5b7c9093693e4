import type { Layer } from '../../services/back/layer';

/**
 * How a dialog hands back its result. A component that is opened as a dialog names the type:
 *
 *     readonly dialog = inject<DialogRef<Choice>>(DialogRef);
 */
export class DialogRef<Result> {
  /** Handed back when a back gesture or a tap outside closes the dialog. */
  result?: Result;
  /**
   * Set by a dialog in which something is entered: does it hold what is stored nowhere else? The user
   * is asked then before it is left, by its arrow too; `close` itself asks nothing.
   */
  unsaved: () => boolean = () => false;
  /** Set by a form: see `Layer`. */
  form: Layer['form'];
  /** Set while a form sends its stored record: it reads that anew, and writes back nothing that it shows. */
  rereads = false;
  /** Set by a dialog that has to wait for an upload: no way leads out of it while this says so. */
  stays: () => boolean = () => false;

  /** What it was opened with. */
  readonly inputs: object;
  readonly #dismiss: (result: unknown) => unknown;

  constructor(dismiss: (result: unknown) => unknown, inputs: object = {}) {
    this.#dismiss = dismiss;
    this.inputs = inputs;
  }

  /** The first call counts, so a double tap chooses once. */
  close(result?: Result): void {
    this.#dismiss(result);
  }
}
