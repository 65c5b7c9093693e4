import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { debounceTime, fromEvent, merge } from 'rxjs';

import { Device } from '../../platform/device';
import { Alerts } from './alerts.service';

/** So long (ms) after the last letter a text is kept. */
const PAUSE = 500;

/** Small dialogs in which something is typed or ticked. */
@Injectable({ providedIn: 'root' })
export class Prompts {
  readonly #alerts = inject(Alerts);
  readonly #device = inject(Device);
  readonly #translate = inject(TranslateService);

  /**
   * Asks for a text that so far is `value`. Completes with what was typed, without blanks around it,
   * or with nothing after "cancel". A name has one line, a remark as many as its writer wants. `keep`
   * gets what is typed so far, in each pause and when another app comes in front: the phone may end this
   * one then, or load its page anew at any time.
   */
  async presentPrompt(
    titel: string,
    msg: string,
    plzh: string,
    value = '',
    type: 'text' | 'textarea' = 'text',
    keep?: (text: string) => unknown,
  ): Promise<string | undefined> {
    const paused = fromEvent(document, 'input').pipe(debounceTime(PAUSE));
    const keeping = merge(paused, this.#device.active).subscribe(() => {
      const field = document.querySelector<HTMLInputElement>('ion-alert .alert-input');
      if (field) keep?.(field.value.trim());
    });
    const typed = await this.presentPrompts(titel, msg, [{ plzh, value, type }]).finally(() =>
      keeping.unsubscribe(),
    );
    return typed?.[0].trim();
  }

  /** Asks for several texts at once, and gives them as they were typed. */
  async presentPrompts(
    titel: string,
    msg: string,
    fields: readonly {
      readonly plzh: string;
      readonly value?: string;
      readonly type?: 'text' | 'textarea';
    }[],
  ): Promise<string[] | undefined> {
    const buttons = [
      { text: this.#translate.instant('GENERAL.BUTTONS.cancel'), role: 'cancel' },
      { text: this.#translate.instant('GENERAL.BUTTONS.save'), role: 'confirm' },
    ];
    const alert = await this.#alerts.open(msg, titel, buttons, {
      inputs: fields.map(({ plzh, value, type }, i) => ({
        name: `${i}`,
        placeholder: plzh,
        value,
        type,
      })),
      // a tap beside it must not take away what was typed
      backdropDismiss: false,
    });
    if (!alert) return undefined;
    const inputs = [...alert.querySelectorAll<HTMLElement>('.alert-input')];
    // the keyboard's own key saves too, for names that are entered one after the other
    inputs.at(-1)?.addEventListener('keydown', ({ key, target }) => {
      if (key === 'Enter' && target instanceof HTMLInputElement)
        alert.querySelector<HTMLElement>('.alert-button-role-confirm')?.click();
    });
    inputs.at(0)?.focus();
    const { data, role } = await alert.onDidDismiss<{ values: Record<string, string> }>();
    if (role !== 'confirm' || !data) return undefined;
    return fields.map((_, i) => data.values[i]);
  }

  /**
   * Lets somebody tick some of these, none at first. Completes with their positions once the second of
   * the buttons was tapped, and with none in every other case.
   */
  async tick(
    titel: string,
    msg: string,
    labels: readonly string[],
    [none, ticked]: readonly [none: string, ticked: string],
  ): Promise<readonly number[]> {
    const buttons = [
      { text: none, role: 'cancel' },
      { text: ticked, role: 'confirm' },
    ];
    const alert = await this.#alerts.open(msg, titel, buttons, {
      inputs: labels.map((label, value) => ({ type: 'checkbox', label, value })),
      backdropDismiss: false,
    });
    const closed = await alert?.onDidDismiss<{ values: number[] }>();
    return (closed?.role === 'confirm' && closed.data?.values) || [];
  }
}
