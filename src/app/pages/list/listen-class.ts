import { DestroyRef, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';

import { OverlaysService } from '../../services/screen/overlays.service';
import { SharedService } from '../../services/state/shared.service';
import { ToolsService } from '../../services/state/tools.service';

/** What every module's list page knows of its user, and how it follows an upload. */
export abstract class ListenClass {
  protected readonly toolsService = inject(ToolsService);
  protected readonly sharedService = inject(SharedService);
  readonly #overlays = inject(OverlaysService);
  readonly #destroyed = inject(DestroyRef);

  /** How many steps the running upload has, and how many are done. */
  readonly tasks = signal(0);
  readonly taskStep = signal(0);
  readonly tasktext = signal('Bitte warten...');
  /** Pictures of the page's kinds that wait for their upload. */
  readonly bildertasks = signal(0);
  /** How much of the picture in transfer has arrived. */
  readonly bilderprozent = signal(0);

  readonly isAdmin = signal(false);
  readonly userId = signal(0);

  /** Once, when the page starts. */
  loadObservables(): void {
    this.isAdmin.set(this.toolsService.isAdmin());
    this.userId.set(this.toolsService.userId());

    const shared = this.sharedService;
    shared.resetObservables();
    const whileOpen = <T>() => takeUntilDestroyed<T>(this.#destroyed);
    shared.textObservable.pipe(whileOpen()).subscribe((text) => {
      this.tasktext.set(text);
      this.updateprogress();
    });
    shared.tasksObservable.pipe(whileOpen()).subscribe((tasks) => this.tasks.set(tasks));
    shared.taskStepObservable.pipe(whileOpen()).subscribe((step) => this.taskStep.set(step));
    shared.bilderProzentObservable.pipe(whileOpen()).subscribe((percent) => {
      this.bilderprozent.set(percent);
      this.updateprogress();
    });
  }

  updateprogress(): void {
    if (!this.tasks()) return;
    const percent = Math.trunc((this.taskStep() / this.tasks()) * 100);
    this.#overlays.setwaitprogress(this.tasktext(), percent, this.bilderprozent());
  }
}
