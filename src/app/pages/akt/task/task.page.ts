import {
  Component,
  computed,
  inject,
  type OnInit,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { hammerOutline, informationCircleOutline, warningOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { CameraPage } from '../../../components/camera/camera.page';
import { DialogService } from '../../../components/dialog/dialog.service';
import { TippsPage } from '../../../components/tipps/tipps.page';
import { questionsWithTips } from '../../../components/tipps/tips';
import { Back } from '../../../services/back/back.service';
import { DbService } from '../../../services/db/db.service';
import { openedOf } from '../../../services/elements/opened';
import type { TrafficLight } from '../../../services/evaluation/counts/traffic-light';
import { escapeText } from '../../../services/formats/text';
import { ModuleService } from '../../../services/modules/module.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { onViewEntered } from '../../../services/screen/view-entered';
import { onUploadEnded } from '../../../services/transfer/upload/upload-ended';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { ConfirmSwitchComponent } from '../../menu/confirm-switch.component';
import { MENUS } from '../../menu/menu-head.component';
import { MenuPaneComponent } from '../../menu/menu-pane.component';
import { MstStoEditPage } from '../../mst/sto/sto-form.page';
import { AktInfo } from '../akt-info.service';
import { type Answer, checkAnswers } from './answers';
import { elementKey, type TaskElement } from './elements';
import { FoundLists } from './found-lists.service';
import { StepBarComponent } from './step-bar.component';
import { setPhotos } from './stored-answers';
import type { TaskCategory } from './task-data';
import { TaskMenuComponent } from './task-menu.component';
import { type QuestionAction, TaskQuestionComponent } from './task-question.component';
import { TaskStore } from './task.store';

addIcons({ hammerOutline, informationCircleOutline, warningOutline });

/** Where the way back leads, also after the browser has loaded the page anew. */
const LIST = 'AktListePage';

/** An activity that is done element by element, question by question. */
@Component({
  selector: 'app-akt-edit',
  imports: [
    BarButtonComponent,
    ConfirmSwitchComponent,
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
  protected readonly lists = inject(FoundLists);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly steps = inject(Back);
  private readonly translate = inject(TranslateService);

  /** Objects have no menu. */
  protected readonly menutitel = computed(() => {
    const typ = this.store.task()?.typ;
    return !typ || typ === 'objekt' ? undefined : MENUS[typ]?.titel;
  });
  protected readonly menuOpen = signal(false);
  protected readonly LIST = LIST;

  private readonly modules = inject(ModuleService).module();
  private readonly sto = this.modules.includes('anl-stoerung');
  protected readonly defects = this.modules.includes('mangel');
  /** Equipment that belongs to no object can't have any. */
  protected readonly faults = computed(() => this.sto && this.lists.place() !== undefined);
  protected readonly tippids = signal<ReadonlySet<number>>(new Set());

  protected readonly group = computed(() =>
    this.store.cat2l().find(({ id }) => id === this.store.k2()),
  );
  protected readonly category = computed(() =>
    this.store.cat3l().find(({ id }) => id === this.store.k3()),
  );
  protected readonly groupState = computed(() => this.colour(this.group()));
  protected readonly categoryState = computed(() => this.colour(this.category()));
  protected readonly unsaved = () => this.store.unsaved();

  private readonly pane = viewChild.required(MenuPaneComponent);
  private readonly questions = viewChildren(TaskQuestionComponent);
  private saving?: Promise<void>;

  constructor() {
    // the lists of faults and defects lie over this page
    onViewEntered(() => this.lists.count());
    onUploadEnded(() => this.lists.count());
  }

  async ngOnInit(): Promise<void> {
    this.overlays.dowait();
    try {
      if (!(await this.store.open(await openedOf(this.db, 'akt'))))
        throw new Error(this.translate.instant('ACTIVITIES.notask'));
      const questions = this.store.task()!.questions.map(({ id }) => id);
      this.tippids.set(await questionsWithTips(this.db, questions));
      this.overlays.stopwait();
      await this.lists.count();
    } catch (error) {
      this.overlays.stopwait();
      await this.overlays.presentAlert(escapeText(error));
      await this.steps.leavePage(LIST);
    }
  }

  private colour(category: TaskCategory | undefined): TrafficLight | '' {
    return category ? this.store.colourOfCategory(category) : '';
  }

  /** Half an element can be left at any time: its answers are stored. What can't be is the user's to give up. */
  protected readonly settle = async (): Promise<true | undefined> =>
    (await this.overlays.stored(() => this.store.keep())) || undefined;

  /** Whoever goes by himself begins anew next time; an app that was ended goes on here. */
  protected readonly leave = () => this.store.leave();

  /** To other questions or another element. */
  protected async step(show: () => Promise<void>): Promise<void> {
    await this.saving;
    const { unsaved, settle } = this;
    if (!(await this.steps.mayClose({ unsaved, settle }))) return;
    // what he has begun to confirm meanwhile is what he still sees
    await this.saving;
    try {
      await show();
      this.pane().toTop();
      await this.lists.count();
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
    }
  }

  protected async select(chosen: Pick<TaskElement, 'rid' | 'typ'>): Promise<void> {
    this.menuOpen.set(false);
    const { secuency } = this.store.task()!;
    const element = secuency.find((each) => elementKey(each) === elementKey(chosen));
    if (element) await this.step(() => this.store.show(element));
  }

  /** Confirms the shown answers, or opens them again. */
  protected bestaetigen(): void {
    if (this.saving || this.store.loading() || this.road.busy()) return;
    this.saving = this.save(!this.store.confirmed()).finally(() => (this.saving = undefined));
  }

  private async save(bt: boolean): Promise<void> {
    if (!bt || (await this.mayConfirm())) await this.overlays.storing(() => this.store.save(bt));
  }

  private async mayConfirm(): Promise<boolean> {
    const verdict = checkAnswers(this.store.answers());
    const text = (key: string, values?: object) => this.translate.instant(key, values);
    const header = text('GENERAL.ALERTS.info');
    if (verdict === 'complete') return true;
    if (verdict === 'incomplete')
      return this.overlays.confirm(text('ACTIVITIES.EDIT.message5'), header);
    const t = escapeText(verdict.question.name);
    await this.overlays.presentAlert(text(verdict.key, { t }), header);
    this.questions()
      .find(({ answer }) => answer().question === verdict.question)
      ?.show();
    return false;
  }

  protected async act(answer: Answer, action: QuestionAction): Promise<void> {
    if (this.road.busy()) return;
    const { id, kommentar } = answer.question;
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
        const info = this.lists.faultInfo(id);
        if (info) await this.dialogs.openDialog(MstStoEditPage, info);
        return this.lists.count();
      }
    }
  }

  private async photoModal(answer: Answer): Promise<void> {
    const [task, element] = [this.store.task()!, this.store.element()!];
    const { id } = answer.question;
    const count = async (bilder?: number) => {
      if (bilder === undefined) return;
      answer.bilder = bilder;
      await setPhotos(this.db, task, element, id, bilder);
    };
    const closed = await this.dialogs.openDialog(CameraPage, {
      pfad: 'txbilder',
      id,
      onlineid: task.tx_id,
      objekt_id: task.akt_id,
      itemid: element.rid,
      part: element.typ === 'teil',
      changed: count,
    });
    if (closed) await this.overlays.storing(() => count(closed.bilder));
  }
}
