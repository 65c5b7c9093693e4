import { Component, computed, inject, type OnInit, signal, viewChild } from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  checkmarkCircle,
  ellipseOutline,
  hammerOutline,
  informationCircleOutline,
  warningOutline,
} from 'ionicons/icons';

import { DialogService } from '../../../components/dialog/dialog.service';
import { BarButtonComponent } from '../../../components/helpers/bar/bar-button.component';
import { questionsWithTips } from '../../../components/helpers/fragen/tips';
import { CameraPage } from '../../../components/modals/camera/camera.page';
import { TippsPage } from '../../../components/modals/tipps/tipps.page';
import { Store } from '../../../platform/store';
import { Back } from '../../../services/back/back.service';
import { DbService } from '../../../services/db/db.service';
import { ModuleService } from '../../../services/modules/module.service';
import { log } from '../../../services/tools/log';
import { NumbersService } from '../../../services/tools/numbers.service';
import { OverlaysService } from '../../../services/tools/overlays.service';
import { escapeText } from '../../../services/tools/text';
import { UploadRoad } from '../../../services/transfer/upload-road.service';
import { MenuPaneComponent } from '../../classes/menu-pane.component';
import { onViewEntered } from '../../classes/view-entered';
import { MstStoEditPage } from '../../mst/sto/sto-form.page';
import { AktInfo } from '../akt-info.service';
import { type Answer, checkAnswers } from './answers';
import { type ElementKind, isElementKind, keyOf, type TaskElement } from './elements';
import { defectsAt, faultsAt } from './found';
import { FoundLists } from './found-lists.service';
import { StepBarComponent } from './stepper.component';
import { setPhotos } from './task-data';
import { TaskMenuComponent } from './task-menu.component';
import { type QuestionAction, TaskQuestionComponent } from './task-question.component';
import { TaskStore } from './task.store';

addIcons({ checkmarkCircle, ellipseOutline, hammerOutline });
addIcons({ informationCircleOutline, warningOutline });

const MENUS: Readonly<Record<string, { titel: string; all: string; pending: string }>> = {
  equipment: {
    titel: 'EQUIPMENT.equipments',
    all: 'EQUIPMENT.allequipments',
    pending: 'EQUIPMENT.pendingequipments',
  },
  raum: {
    titel: 'GENERAL.FM.rooms',
    all: 'GENERAL.FM.allrooms',
    pending: 'GENERAL.FM.pendingrooms',
  },
  anlage: {
    titel: 'ANLAGEN.units',
    all: 'ANLAGEN.allunits',
    pending: 'ANLAGEN.pendingunits',
  },
};

/** An activity that is done element by element, question by question. */
@Component({
  selector: 'app-akt-edit',
  imports: [
    BarButtonComponent,
    IonButton,
    IonIcon,
    IonToolbar,
    MenuPaneComponent,
    StepBarComponent,
    TaskMenuComponent,
    TaskQuestionComponent,
    TranslatePipe,
  ],
  templateUrl: './task.page.html',
  styleUrl: './task.page.css',
  providers: [TaskStore, FoundLists],
})
export class AktEditPage implements OnInit {
  protected readonly store = inject(TaskStore);
  protected readonly info = inject(AktInfo);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly lists = inject(FoundLists);
  private readonly modules = inject(ModuleService);
  private readonly numbers = inject(NumbersService);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly steps = inject(Back);
  private readonly translate = inject(TranslateService);
  private readonly context = inject(Store);

  /** What the activity list has opened. */
  protected readonly aktid = Number(this.context.get('akt_id')) || 0;
  protected readonly aktname = this.context.get('akt_name') ?? '';
  protected readonly typ = kindOf(this.context.get('typ'));
  protected readonly menu = MENUS[this.typ] ?? MENUS['anlage'];
  protected readonly menuOpen = signal(false);

  private readonly sto = this.modules.module().includes('anl-stoerung');
  protected readonly defects = this.modules.module().includes('mangel');
  /** Equipment that belongs to no object can't have any. */
  protected readonly faults = computed(() => this.sto && this.lists.place() !== undefined);
  protected readonly itemSto = signal(0);
  protected readonly mangelCount = signal(0);
  protected readonly tippids = signal<ReadonlySet<number>>(new Set());

  protected readonly group = computed(() =>
    this.store.cat2l().find(({ id }) => id === this.store.k2()),
  );
  protected readonly category = computed(() =>
    this.store.cat3l().find(({ id }) => id === this.store.k3()),
  );
  protected readonly unsaved = () => this.store.unsaved();

  private readonly pane = viewChild.required(MenuPaneComponent);
  private saving = false;

  constructor() {
    // the lists of faults and defects lie over this page
    onViewEntered(() => this.count());
  }

  async ngOnInit(): Promise<void> {
    // its answers may be on their way
    if (this.road.busy()) return this.steps.leavePage();
    this.overlays.dowait();
    try {
      if (!(await this.store.open(this.aktid)))
        throw new Error(this.translate.instant('ACTIVITIES.notask'));
      const questions = this.store.task()!.questions.map(({ id }) => id);
      this.tippids.set(await questionsWithTips(this.db, questions));
      this.overlays.stopwait();
      await this.count();
    } catch (error) {
      this.overlays.stopwait();
      await this.overlays.presentAlert(escapeText(error));
      await this.steps.leavePage();
    }
  }

  /** To other questions or another element, unless the user wants to keep what was entered. */
  protected async step(show: () => Promise<void>): Promise<void> {
    if (this.saving || !(await this.steps.mayClose({ unsaved: this.unsaved }))) return;
    try {
      await show();
      this.pane().toTop();
      await this.count();
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
    }
  }

  protected async select(chosen: Pick<TaskElement, 'rid' | 'typ'>): Promise<void> {
    this.menuOpen.set(false);
    const { secuency } = this.store.task()!;
    const element = secuency.find((each) => keyOf(each) === keyOf(chosen));
    if (element) await this.step(() => this.store.show(element));
  }

  /** Confirms the shown answers, or opens them again. */
  protected async bestaetigen(): Promise<void> {
    if (this.saving || this.road.busy()) return;
    this.saving = true;
    try {
      const bt = !this.store.confirmed();
      if (!bt || (await this.mayConfirm())) await this.overlays.storing(() => this.store.save(bt));
    } finally {
      this.saving = false;
    }
  }

  private async mayConfirm(): Promise<boolean> {
    const answers = this.store.answers();
    if (!(await this.numbers.settle(answers.map(({ spez }) => spez)))) return false;
    const verdict = checkAnswers(answers);
    const text = (key: string, values?: object) => this.translate.instant(key, values);
    const header = text('GENERAL.ALERTS.info');
    if (verdict === 'complete') return true;
    if (verdict === 'incomplete')
      return this.overlays.confirm(text('ACTIVITIES.EDIT.message5'), header);
    const t = escapeText(verdict.question.name);
    await this.overlays.presentAlert(text(verdict.key, { t }), header);
    return false;
  }

  protected async act(answer: Answer, action: QuestionAction): Promise<void> {
    if (this.road.busy()) return;
    const { id, name, kommentar } = answer.question;
    switch (action) {
      case 'photo':
        return this.photoModal(answer);
      case 'tips':
        await this.dialogs.openDialog(TippsPage, { frage: { id }, farbe: 'pro' });
        return;
      case 'comment':
        return this.overlays.presentAlert(
          escapeText(kommentar),
          this.translate.instant('GENERAL.ALERTS.comment'),
        );
      case 'sto': {
        const info = await this.lists.faultInfo(id, name);
        if (info) await this.dialogs.openDialog(MstStoEditPage, info);
        return this.count();
      }
    }
  }

  private async photoModal(answer: Answer): Promise<void> {
    const [task, element] = [this.store.task()!, this.store.element()!];
    const { id } = answer.question;
    const closed = await this.dialogs.openDialog(CameraPage, {
      pfad: 'txbilder',
      id,
      onlineid: task.tx_id,
      objekt_id: this.aktid,
      itemid: element.rid,
    });
    if (!closed) return;
    const { bilder } = closed;
    answer.bilder = bilder;
    await this.overlays.storing(() => setPhotos(this.db, task, element, id, bilder));
  }

  protected stoListe(): Promise<unknown> {
    return this.lists.faults();
  }

  protected mglListe(): Promise<unknown> {
    return this.lists.defects();
  }

  /** What was found at the element; what is entered stays as it is. */
  private async count(): Promise<void> {
    const element = this.store.element();
    if (!element) return;
    try {
      await this.lists.locate(element);
      const place = this.lists.place();
      const faults = place ? await faultsAt(this.db, place) : new Map<number, number>();
      const own = this.lists.own(element);
      const defects = own ? await defectsAt(this.db, own) : 0;
      if (this.store.element() !== element) return;
      this.itemSto.set([...faults.values()].reduce((sum, count) => sum + count, 0));
      this.mangelCount.set(defects);
      for (const answer of this.store.answers()) answer.sto = faults.get(answer.question.id) ?? 0;
    } catch (error) {
      log('getStoCount', error);
    }
  }
}

function kindOf(typ: string | null): ElementKind {
  return typ && isElementKind(typ) ? typ : 'anlage';
}
