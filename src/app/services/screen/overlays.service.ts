import {
  ApplicationRef,
  computed,
  createComponent,
  DestroyRef,
  effect,
  inject,
  Injectable,
  inputBinding,
  outputBinding,
  signal,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';

import { ScreenLight } from '../../platform/screen-light';
import { escapeText } from '../formats/text';
import { log } from '../log';
import { SharedService } from '../state/shared.service';
import { ToolsService } from '../state/tools.service';
import { Alerts } from './alerts.service';
import { DoneMessage } from './done-message.service';
import { type WaitContent, WaitOverlayComponent } from './wait-overlay.component';

/** What a screen that is blocked takes no notice of. */
const PRESSED = ['keydown', 'click'];

/**
 * The overlays that block the screen during work, and the one-button alert. Their texts may hold
 * `<b>` and `<br>`; what is inserted into a text passes through `escapeText` first.
 */
@Injectable({ providedIn: 'root' })
export class OverlaysService {
  readonly #alerts = inject(Alerts);
  readonly #done = inject(DoneMessage);
  readonly #shared = inject(SharedService);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  // Each kind is there once at most, the wait overlay on top: work that waits in the middle of an
  // upload must not end the upload by closing its own overlay.
  readonly #wait = signal<WaitContent | null>(null);
  readonly #progress = signal(false);
  /** False once the user has closed the progress overlay. */
  readonly progressShown = this.#progress.asReadonly();
  readonly #text = toSignal(this.#shared.textSubject, { requireSync: true });
  /** How far the running transfer is. */
  readonly #transfer = computed<WaitContent>(() => {
    const tasks = this.#shared.tasks();
    return {
      text: this.#text(),
      task: tasks && Math.trunc((this.#shared.taskStep() / tasks) * 100),
      picture: this.#tools.showbildertasksprogress() ? this.#shared.bilderProzent() : undefined,
    };
  });
  /** While somebody reads an alert the overlays step aside, or nobody could close it. */
  readonly #shown = computed(() =>
    this.#alerts.showing() ? null : (this.#wait() ?? (this.#progress() ? this.#transfer() : null)),
  );
  /** The whole screen. */
  readonly covering = computed(() => this.#shown() !== null);

  constructor() {
    const light = inject(ScreenLight);
    effect(() => light.keepOn(this.covering()));
    const app = inject(ApplicationRef);
    const overlay = createComponent(WaitOverlayComponent, {
      environmentInjector: app.injector,
      bindings: [
        inputBinding('content', this.#shown),
        inputBinding(
          'closable',
          computed(() => !this.#wait()),
        ),
        outputBinding('closed', () => this.stopwait()),
      ],
    });
    app.attachView(overlay.hostView);
    document.body.append(overlay.location.nativeElement);
    const drop = (event: Event) => this.#drop(event);
    for (const type of PRESSED) document.addEventListener(type, drop, true);
    inject(DestroyRef).onDestroy(() => {
      overlay.location.nativeElement.remove();
      for (const type of PRESSED) document.removeEventListener(type, drop, true);
    });
  }

  /** On a busy phone a second tap comes before the overlay is drawn. */
  #drop(event: Event): void {
    if (!this.covering() || !(event.target as Element).closest?.('ion-app')) return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** True when it takes the step back: nothing moves under an overlay that blocks the screen. */
  stepBack(): boolean {
    if (!this.covering()) return false;
    if (!this.#wait()) this.stopwait();
    return true;
  }

  /** Blocks the screen until `stopwait`. */
  dowait(): void {
    this.#wait.set({ text: this.#waitText() });
  }

  setwait(text = this.#waitText()): void {
    if (this.#wait()) this.#wait.set({ text });
  }

  /** Closes what was opened last; without an open overlay nothing happens. */
  stopwait(): void {
    if (this.#wait()) this.#wait.set(null);
    else this.stopwaitprogress();
  }

  /** The end of an upload. What waits for other work by then stays. */
  stopwaitprogress(): void {
    if (!this.#progress()) return;
    this.#progress.set(false);
    this.#tools.inUpload.next(false);
  }

  /** Blocks the screen during an upload; a tap beside it closes it and so ends the upload. */
  dowaitprogress(): void {
    this.#wait.set(null);
    this.#progress.set(true);
  }

  /** Blocks the screen while something is stored. False when that failed, which it tells. */
  async storing(work: () => Promise<unknown>): Promise<boolean> {
    this.dowait();
    try {
      return await this.stored(work);
    } finally {
      this.stopwait();
    }
  }

  /** The same for what is stored while the user goes on. */
  async stored(work: () => Promise<unknown>): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (error) {
      log('storing', error);
      const reason = escapeText(error instanceof Error ? error.message : error);
      await this.presentAlert(`${this.#translate.instant('GENERAL.ALERTS.nosave')}: ${reason}`);
      return false;
    }
  }

  /** Completes once the alert is on screen. It is headed "attention" unless told otherwise. */
  async presentAlert(msg: string, texttyp = this.#header('attention')): Promise<void> {
    await this.#alerts.tell(msg, texttyp);
  }

  /**
   * What has gone well, which nobody has to confirm: the bottom bar says it. An alert that is open, about
   * a lost photo say, would hide it there: then it follows as one.
   */
  async presentDone(msg: string, least?: number): Promise<void> {
    if (this.#alerts.showing()) await this.presentAlert(msg, this.#header('info'));
    else this.#done.show(msg, least);
  }

  /** Completes with true when the user agreed, with false in every other case. */
  async confirm(msg: string, texttyp = this.#header('confirm'), yes = 'OK'): Promise<boolean> {
    const cancel = this.#translate.instant('GENERAL.BUTTONS.cancel');
    const buttons = [
      { text: cancel, role: 'cancel' },
      { text: yes, role: 'confirm' },
    ];
    const alert = await this.#alerts.open(msg, texttyp, buttons);
    return (await alert?.onDidDismiss())?.role === 'confirm';
  }

  /**
   * Completes with the number of the tapped button, or with nothing when the question was left. As in
   * every question, the way out comes first and what confirms comes last: a hasty tap goes there.
   */
  async choose(
    msg: string,
    texttyp: string,
    answers: readonly string[],
  ): Promise<number | undefined> {
    let chosen: number | undefined;
    const buttons = answers.map((text, i) => ({ text, handler: () => void (chosen = i) }));
    await (await this.#alerts.open(msg, texttyp, buttons))?.onDidDismiss();
    return chosen;
  }

  #header(kind: 'attention' | 'confirm' | 'info'): string {
    return this.#translate.instant(`GENERAL.ALERTS.${kind}`);
  }

  #waitText(): string {
    return this.#translate.instant('GENERAL.ALERTS.wait');
  }
}
