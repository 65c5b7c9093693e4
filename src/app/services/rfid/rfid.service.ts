import { DestroyRef, inject, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { BehaviorSubject } from 'rxjs';

import { RfidReader, type VelkarmainPlugin } from '../../platform/rfid-reader';
import { Store } from '../../platform/store';
import { log } from '../log';
import { tagsIn } from './tags';

/** So long tags are gathered: a reader repeats the same ones hundreds of times a second. */
const GATHERING = 200;

/** What the reader hears, for the pages that need it. */
@Injectable({ providedIn: 'root' })
export class RfidService {
  readonly #store = inject(Store);
  readonly #reader = inject(RfidReader);
  readonly #read = new BehaviorSubject<readonly string[]>([]);

  /** Read tags that no equipment carries: they can be given to some. */
  readonly freeRFIDs = signal<readonly string[]>([]);
  readonly devicename = signal('');

  /** The tags read, each once, a few times a second. A new observer is told the last ones. */
  readonly rfidtextObservable = this.#read.asObservable();

  #pages = 0;
  #streaming = false;
  #gathered = new Set<string>();
  #timer?: ReturnType<typeof setTimeout>;

  constructor() {
    this.#reader.streamed.pipe(takeUntilDestroyed()).subscribe((event) => this.#gather(event));
    this.#reader.named.pipe(takeUntilDestroyed()).subscribe((name) => {
      if (name && typeof name === 'string') this.devicename.set(name);
    });
    inject(DestroyRef).onDestroy(() => clearTimeout(this.#timer));
  }

  /** Whether the user works with a reader on this device. */
  userfid(): boolean {
    return this.#store.get('userfid') === '1' && this.#reader.available();
  }

  /**
   * For the constructor of a page: `take` gets what is read until the page is left. The reader stays
   * connected while any page needs it.
   */
  usedBy(take: (tags: readonly string[]) => void): void {
    this.freeRFIDs.set([]);
    if (!this.userfid()) return;
    const reading = this.rfidtextObservable.subscribe(take);
    if (!this.#pages++) void this.#connect();
    inject(DestroyRef).onDestroy(() => {
      reading.unsubscribe();
      this.#pages--;
      void this.#leave();
    });
  }

  async startStream(): Promise<void> {
    this.#streaming = true;
    await this.#tell('startStream', 'connect');
  }

  async stopStream(): Promise<void> {
    this.#streaming = false;
    await this.#tell('stopStream', 'connect');
  }

  updatefreeRFIDS(tags: readonly string[]): void {
    this.freeRFIDs.set([...new Set(tags)]);
  }

  async #connect(): Promise<void> {
    const listens = await this.#tell('startlistener', 'test');
    // the page can be left by now
    if (listens && this.#pages) await this.#tell('connect', 'connect');
  }

  /** The next page is there before the last one has gone: it wants the reader, and not its stream. */
  async #leave(): Promise<void> {
    if (this.#streaming) await this.stopStream();
    if (!this.#pages) await this.#tell('connect', 'disconnect');
  }

  /** Whether it was done. Who has no reader at hand works on without tags. */
  async #tell(order: keyof VelkarmainPlugin, value: string): Promise<boolean> {
    try {
      log(`${order} ${value}`, await this.#reader.tell(order, value));
      return true;
    } catch (error) {
      log(`${order} ${value} failed`, error);
      return false;
    }
  }

  #gather(event: unknown): void {
    for (const tag of tagsIn(event)) this.#gathered.add(tag);
    if (!this.#gathered.size) return;
    this.#timer ??= setTimeout(() => {
      const tags = [...this.#gathered];
      this.#gathered = new Set();
      this.#timer = undefined;
      this.#read.next(tags);
    }, GATHERING);
  }
}
