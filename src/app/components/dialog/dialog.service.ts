import {
  effect,
  inject,
  Injectable,
  Injector,
  type InputSignalWithTransform,
  type Type,
} from '@angular/core';
import { ModalController } from '@ionic/angular';

import { Device } from '../../platform/device';
import { Back } from '../../services/back/back.service';
import type { Layer } from '../../services/back/layer';
import { revealPage } from '../../services/screen/reveal-page';
import { DialogRef } from './dialog-ref';

interface DialogComponent {
  readonly dialog: DialogRef<unknown>;
}

type ResultOf<C> = C extends { readonly dialog: DialogRef<infer Result> } ? Result : never;

type InputsOf<C> = {
  [
    K in keyof C as C[K] extends InputSignalWithTransform<infer _R, infer _W> ? K : never
  ]?: C[K] extends InputSignalWithTransform<infer _R, infer Value> ? Value : never;
};

interface DialogOptions {
  /** False: neither a step back nor a tap outside closes it. "back": only a step back does. */
  closable?: boolean | 'back';
  /** When the screen turns, the dialog starts anew; what was done in it is gone. */
  restartOnTurn?: boolean;
  /** False: with its result it is gone at once, because the next step needs the screen. */
  fades?: boolean;
}

/** Opens components as dialogs. Each yields its result, or nothing when the user left it. */
@Injectable({ providedIn: 'root' })
export class DialogService {
  readonly #back = inject(Back);
  readonly #modals = inject(ModalController);
  readonly #device = inject(Device);
  readonly #injector = inject(Injector);
  readonly #open = new Set<Type<unknown>>();

  /** As large as a phone's screen. */
  openDialog<C extends DialogComponent>(
    component: Type<C>,
    inputs: InputsOf<C> = {},
    options: DialogOptions = {},
  ): Promise<ResultOf<C> | undefined> {
    return this.#once(component, inputs, options, []);
  }

  /** A small dialog in the middle of the screen, as high as its content. */
  openPopover<C extends DialogComponent>(
    component: Type<C>,
    inputs: InputsOf<C> = {},
    options: DialogOptions = {},
  ): Promise<ResultOf<C> | undefined> {
    // The second class lets `ion-content` take the height of what it holds.
    return this.#once(component, inputs, options, ['infopopover', 'popover-content-sizing']);
  }

  /** Lies another one over this, or is on its way there? */
  isCovered({ constructor }: DialogComponent): boolean {
    const open = [...this.#open];
    return open.indexOf(constructor as Type<unknown>) < open.length - 1;
  }

  /** A second tap while the dialog is on its way opens no second one. */
  async #once<C extends DialogComponent>(
    component: Type<C>,
    inputs: InputsOf<C>,
    options: DialogOptions,
    cssClass: string[],
  ): Promise<ResultOf<C> | undefined> {
    if (this.#open.has(component)) return undefined;
    this.#open.add(component);
    try {
      let closed = await this.#show(component, inputs, options, cssClass, true);
      while (closed === 'turned')
        closed = await this.#show(component, inputs, options, cssClass, false);
      return closed.result as ResultOf<C> | undefined;
    } finally {
      this.#open.delete(component);
    }
  }

  async #show(
    component: Type<DialogComponent>,
    inputs: object,
    { closable = true, restartOnTurn = false, fades = true }: DialogOptions,
    cssClass: string[],
    animated: boolean,
  ): Promise<{ result: unknown } | 'turned'> {
    const dialog = new DialogRef<unknown>((result) => {
      overlay.animated &&= fades;
      return overlay.dismiss(result, 'closed');
    }, inputs);
    const form = () => (dialog.rereads ? undefined : dialog.form);
    const layer: Layer = {
      close: closable ? () => overlay.dismiss(undefined, 'left') : undefined,
      unsaved: () => dialog.unsaved(),
      isForm: () => !!form(),
      form: () => form()?.(),
      stays: () => dialog.stays(),
    };
    const overlay = await this.#modals.create({
      component,
      componentProps: inputs,
      cssClass,
      animated,
      // a tap outside
      canDismiss: async (_result?: unknown, role?: string) =>
        role !== 'backdrop' || (closable === true && (await this.#back.mayClose(layer))),
      injector: Injector.create({
        parent: this.#injector,
        providers: [{ provide: DialogRef, useValue: dialog }],
      }),
    });
    const held = this.#device.orientation();
    const turns = effect(
      () => {
        if (!restartOnTurn || this.#device.orientation() === held) return;
        overlay.animated = false;
        void overlay.dismiss(undefined, 'turned');
      },
      { injector: this.#injector },
    );
    const closed = this.#back.add(layer);
    void overlay.onWillDismiss().then(closed);
    try {
      await overlay.present();
      const { data, role } = await overlay.onDidDismiss();
      revealPage();
      if (role === 'turned') return 'turned';
      return { result: role === 'closed' ? data : dialog.result };
    } finally {
      turns.destroy();
      closed();
    }
  }
}
