import { computed, inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject, Subject } from 'rxjs';

import { Store } from '../../platform/store';
import type { Row } from '../db/schema';
import { ToolsService } from './tools.service';

export type Objekt = Pick<
  Row<'vrk_objekte'>,
  'id' | 'kurzname' | 'qc' | 'qs' | 'module' | 'in_bearbeitung'
>;

const NOT_READ: readonly Objekt[] = [];

/** What uploads, downloads and pages tell each other. */
@Injectable({ providedIn: 'root' })
export class SharedService {
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  /** Bluetooth name of the chosen label printer. */
  readonly druckername = signal(inject(Store).get('printername') ?? '');
  /** The objects that pages offer for selection; `getObjekteArray` loads them. */
  readonly objekte = signal(NOT_READ);
  /** Until then an empty list says nothing. */
  readonly objekteRead = computed(() => this.objekte() !== NOT_READ);

  /**
   * The steps of the running transfer, how many are done, and what it is at now: the progress overlay
   * shows them.
   */
  readonly tasks = signal(0);
  readonly taskStep = signal(0);
  readonly textSubject = new BehaviorSubject(this.#wait());
  /** How much of the picture in transfer has arrived. */
  readonly bilderProzent = signal(0);
  /** However it ended. A channel and no signal: two in a row are two. */
  readonly uploadEnded = new Subject<void>();

  settasks(task: number): void {
    this.tasks.set(task);
  }

  setstep(task: number): void {
    this.taskStep.set(task);
  }

  /** Before each transfer, or its overlay begins with the numbers of the last one. */
  resetObservables(): void {
    this.#tools.showbildertasksprogress.set(false);
    this.taskStep.set(0);
    this.textSubject.next(this.#wait());
    this.tasks.set(0);
    this.bilderProzent.set(0);
  }

  #wait(): string {
    return this.#translate.instant('GENERAL.ALERTS.wait');
  }
}
