import type { UnsavedForm } from '../unfinished/left-forms';

/** What lies over a page, or over all of them. */
export interface Layer {
  /** A card's element: it lies over its own page only. */
  readonly card?: Element;
  /** It is the whole page: closing it is the step to the page before. */
  readonly isPage?: boolean;
  /** Escape closes it too, as it does a dialog. */
  readonly escapes?: boolean;
  /** Closes it. Without it only its own buttons do. */
  readonly close?: () => unknown;
  /** Does it hold what was entered and is stored nowhere else? */
  readonly unsaved?: () => boolean;
  /** Does it write back all that it shows, also what nobody has touched? */
  readonly isForm?: () => boolean;
  /** A form that can open with just that again, should the system end the app. */
  readonly form?: () => UnsavedForm | undefined;
  /**
   * Asks by itself what is to become of that; false keeps it open. Without an answer the user is asked
   * whether it may be lost.
   */
  readonly settle?: () => Promise<boolean | undefined> | undefined;
  /** Nothing closes it for now. */
  readonly stays?: () => boolean;
}

/** Of an alert, or of the wheels that a calendar opens by itself. */
export function layerOf(overlay: HTMLIonAlertElement | HTMLIonPopoverElement): Layer {
  const { buttons = [], inputs = [] } = overlay as Partial<HTMLIonAlertElement>;
  const cancels = buttons.some((button) => typeof button === 'object' && button.role === 'cancel');
  const close = () => overlay.dismiss(undefined, 'backdrop');
  const unsaved = () =>
    [...overlay.querySelectorAll<HTMLInputElement>('.alert-input')].some(
      ({ type, value }, i) => type !== 'password' && value !== `${inputs[i].value ?? ''}`,
    );
  return { close: overlay.backdropDismiss || cancels ? close : undefined, unsaved };
}
