import { computed, effect, inject, Injectable, Injector, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { type IonRouterOutlet, NavController, Platform } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';

import { Device } from '../../platform/device';
import { OverlaysService } from '../screen/overlays.service';
import type { UnsavedForm } from '../unfinished/left-forms';
import { BrowserHistory } from './browser-history';
import { type Layer, layerOf } from './layer';

/** Before Ionic's own handlers, or one press would act twice. */
const FIRST = 1000;
/** The menu, from which one step back leaves the app. */
const HOME = /^\/(tabs\/home)?(\?|$)/;
/** Tells the guard of a page that the user was asked already. */
export const AGREED = 'agreed';
/** Tells a page that the arrow in its title bar leads back to the one below. */
const OVER = 'over';

/**
 * The way back, the same for a phone's key or gesture, a browser's button and Escape. One press closes
 * what lies on top, then goes one page back, from a module to the menu, and from there out of the app.
 */
@Injectable({ providedIn: 'root' })
export class Back {
  readonly #device = inject(Device);
  readonly #history = inject(BrowserHistory);
  readonly #injector = inject(Injector);
  readonly #nav = inject(NavController);
  readonly #overlays = inject(OverlaysService);
  readonly #platform = inject(Platform);
  readonly #router = inject(Router);
  readonly #translate = inject(TranslateService);

  #outlet?: IonRouterOutlet;
  /** The last one lies on top. */
  readonly #layers = signal<readonly Layer[]>([]);
  readonly #closed = new Subject<void>();
  /** Tells each time something closes that lay over a page. */
  readonly closed = this.#closed.asObservable();
  /** How many pages are open; the menu is none. */
  readonly #pages = computed(() => {
    this.#router.currentNavigation();
    let count = 0;
    if (!HOME.test(this.#router.url)) while (this.#outlet?.canGoBack(count)) count++;
    return count;
  });
  readonly #steps = computed(() => {
    const above = this.#layers().filter(({ isPage }) => !isPage).length;
    return Math.max(above + this.#pages(), this.#overlays.covering() ? 1 : 0);
  });

  /** A dialog or the like lies over the page. */
  readonly covered = computed(() => this.#overlays.covering() || !!this.#dialog());

  /** From now on presses are heard. */
  start(outlet: IonRouterOutlet): void {
    this.#outlet = outlet;
    this.#platform.backButton.subscribeWithPriority(FIRST, () => this.press());
    document.addEventListener('keydown', (event) => this.#escape(event), { capture: true });
    for (const kind of ['Alert', 'Popover'])
      document.addEventListener(`ion${kind}WillPresent`, ({ target }) => {
        const overlay = target as HTMLIonAlertElement | HTMLIonPopoverElement;
        void overlay.onWillDismiss().then(this.add(layerOf(overlay)));
      });
    // closing the window is a way out too
    addEventListener('beforeunload', (event) => {
      if (this.#layers().some((layer) => layer.unsaved?.())) event.preventDefault();
    });
    if (this.#device.kind === 'web') this.#followHistory();
  }

  /** For what opens over a page. The result is to be called when it closes. */
  add(layer: Layer): () => void {
    this.#layers.update((layers) => [...layers, layer]);
    return () => this.#remove(layer);
  }

  /** Nothing lies over it. */
  isTop(layer: Layer): boolean {
    return !this.#overlays.covering() && this.#top() === layer;
  }

  /** The open forms with entries that are stored nowhere else. */
  unsaved(): UnsavedForm[] {
    return this.#layers().flatMap((layer) => (layer.unsaved?.() && layer.form?.()) || []);
  }

  /** Is one open, be it below other pages? */
  hasForm(): boolean {
    return this.#layers().some((layer) => layer.isForm?.());
  }

  /** One step back. */
  press(): void {
    if (this.#overlays.stepBack()) return;
    const layer = this.#top();
    void (layer ? this.close(layer) : this.leavePage());
  }

  /** Closes it unless the user wants to keep what was entered. */
  async close(layer: Layer): Promise<void> {
    if (!layer.close || !(await this.mayClose(layer))) return;
    // while it fades out, the next press is for what lies under it
    if (!layer.card) this.#remove(layer);
    await layer.close();
  }

  /** Asks the user if something that was entered would be lost. */
  async mayClose(
    ...layers: readonly Pick<Layer, 'unsaved' | 'settle' | 'stays'>[]
  ): Promise<boolean> {
    if (layers.some((layer) => layer.stays?.())) return false;
    let asks = false;
    for (const layer of layers.filter(({ unsaved }) => unsaved?.())) {
      const settled = await layer.settle?.();
      if (settled === false) return false;
      asks ||= settled === undefined;
    }
    if (!asks) return true;
    const text = (key: string): string => this.#translate.instant(key);
    return this.#overlays.confirm(
      text('GENERAL.ALERTS.discard'),
      text('GENERAL.ALERTS.confirm'),
      text('GENERAL.BUTTONS.discard'),
    );
  }

  /** The same for all cards of the page that is shown. */
  mayLeavePage(): Promise<boolean> {
    return this.mayClose(...this.#cards());
  }

  /**
   * To the page that opened this one, else to the menu, and from there out of the app. A page that has
   * asked its user already names the `parent` that it leads to after a restart.
   */
  async leavePage(parent?: string): Promise<void> {
    if (this.#router.currentNavigation()) return;
    if (this.#outlet?.canGoBack()) await this.#outlet.pop();
    else if (parent) await this.#replaceAll(parent, 'back');
    else if (this.#pages()) await this.leaveFor('home');
    else await this.#device.leaveApp();
  }

  /** Opens a page in place of all others, which do `end` before if the user lets them go. */
  async leaveFor(url: string, end?: () => unknown): Promise<void> {
    if (!(await this.mayClose(...this.#layers().filter(({ card }) => card)))) return;
    await end?.();
    await this.#replaceAll(url, url === 'home' ? 'back' : 'forward');
  }

  /** Opens a module over the page that is shown, and leads back there. */
  async openOver(url: string): Promise<void> {
    await this.#router.navigateByUrl(url, { info: OVER });
  }

  /** Is the page that is being made now opened so? */
  opensOver(): boolean {
    return this.#router.currentNavigation()?.extras.info === OVER;
  }

  #replaceAll(url: string, animationDirection: 'back' | 'forward'): Promise<boolean> {
    return this.#nav.navigateRoot(url, { replaceUrl: true, info: AGREED, animationDirection });
  }

  #remove(layer: Layer): void {
    this.#layers.update((layers) => layers.filter((each) => each !== layer));
    this.#closed.next();
  }

  #top(): Layer | undefined {
    return this.#dialog() ?? this.#cards().at(-1);
  }

  #dialog(): Layer | undefined {
    return this.#layers().findLast(({ card }) => !card);
  }

  #cards(): Layer[] {
    const page = this.#outlet?.activatedView?.element;
    return this.#layers().filter(({ card }) => card && page?.contains(card));
  }

  /** It closes dialogs and the like, but leaves no page. */
  #escape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !(this.covered() || this.#top()?.escapes)) return;
    event.stopPropagation();
    if (!event.repeat) this.press();
  }

  #followHistory(): void {
    const steps = computed(() => {
      const moving = this.#router.currentNavigation() ?? !this.#router.navigated;
      return moving ? undefined : this.#steps();
    });
    this.#history.follow(steps, () => this.press());
    const adjust = () => {
      steps();
      untracked(() => this.#history.adjust());
    };
    effect(adjust, { injector: this.#injector });
  }
}
