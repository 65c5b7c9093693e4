import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject } from 'rxjs';

import { Store } from '../../platform/store';
import type { Row } from '../db/schema';
import { ToolsService } from './tools.service';

export type Objekt = Pick<
  Row<'vrk_objekte'>,
  'id' | 'kurzname' | 'qc' | 'qs' | 'module' | 'in_bearbeitung'
>;

/**
 * What uploads, downloads and pages tell each other. Every channel keeps its latest value and hands
 * it to a new observer at once, so call `resetObservables` before observing a new run.
 */
@Injectable({ providedIn: 'root' })
export class SharedService {
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  /** Bluetooth name of the chosen label printer. */
  readonly druckername = signal(inject(Store).get('printername') ?? '');
  /** The objects that pages offer for selection; `getObjekteArray` loads them. */
  readonly objekte = signal<readonly Objekt[]>([]);

  step = 0;

  readonly tasksSubject = new BehaviorSubject(0);
  readonly tasksObservable = this.tasksSubject.asObservable();
  readonly taskStepSubject = new BehaviorSubject(0);
  readonly taskStepObservable = this.taskStepSubject.asObservable();
  readonly textSubject = new BehaviorSubject(this.#wait());
  readonly textObservable = this.textSubject.asObservable();
  readonly bilderProzentSubject = new BehaviorSubject(0);
  readonly bilderProzentObservable = this.bilderProzentSubject.asObservable();
  /** True when a file upload ended or was cancelled: pages count their pictures again. */
  readonly hochgeladenWurdeAbgebbrochen = new BehaviorSubject(false);
  readonly hochgeladenWurdeAbgebbrochenObservable =
    this.hochgeladenWurdeAbgebbrochen.asObservable();

  settasks(task: number): void {
    this.tasksSubject.next(task);
  }

  setstep(task: number): void {
    this.taskStepSubject.next(task);
  }

  resetObservables(): void {
    this.#tools.showbildertasksprogress.set(false);
    this.taskStepSubject.next(0);
    this.textSubject.next(this.#wait());
    this.tasksSubject.next(0);
    this.bilderProzentSubject.next(0);
    this.hochgeladenWurdeAbgebbrochen.next(false);
  }

  #wait(): string {
    return this.#translate.instant('GENERAL.ALERTS.wait');
  }
}
