/*
 * Shows the card of one object and lets the user switch to another, save its fields, rename it,
 * open its photos or go on to its buildings. The parent owns the list of objects, and the current
 * id is bound both ways. Renaming and photo changes are reported through `changed`, so that the
 * parent can read again. Saved fields are confirmed by a message that disappears by itself;
 * failures while saving or renaming end in notSaved().
 */
import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  model,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { businessOutline, imagesOutline, pencilOutline } from 'ionicons/icons';

import { DialogService } from '../../../components/dialog/dialog.service';
import { ChoiceFieldComponent } from '../../../components/helpers/picker/choice-field.component';
import { SpezifikationenComponent } from '../../../components/helpers/spezifikationen/spezifikationen.component';
import { CameraPage } from '../../../components/modals/camera/camera.page';
import { Back } from '../../../services/back/back.service';
import { DbService } from '../../../services/db/db.service';
import { ParametersService } from '../../../services/parameters/parameters.service';
import { ObjectCache } from '../../../services/server/objects';
import { log } from '../../../services/tools/log';
import { NumbersService } from '../../../services/tools/numbers.service';
import { OverlaysService } from '../../../services/tools/overlays.service';
import { BarButtonComponent } from '../../../components/helpers/bar/bar-button.component';
import { ListFrameComponent } from '../../register/list-frame.component';
import { type Objekt, renameObjekt } from './objekte-data';

addIcons({ businessOutline, imagesOutline, pencilOutline });

/**
 * In milliseconds, as setTimeout() takes it.
 */
const MESSAGE_TIME = 3000;

/** The card of one object in data collection: its fields, its photo, the way to its buildings. */
@Component({
  selector: 'objekt-form',
  imports: [
    BarButtonComponent,
    ChoiceFieldComponent,
    IonButton,
    IonToolbar,
    ListFrameComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './objekt-form.component.html',
  styleUrl: './objekt-form.component.css',
})
export class ObjektFormComponent {
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly navParams = inject(ParametersService);
  private readonly numbers = inject(NumbersService);
  private readonly objects = inject(ObjectCache);
  private readonly overlays = inject(OverlaysService);
  private readonly steps = inject(Back);
  private readonly translate = inject(TranslateService);

  /** All that are out, and the one that is shown. */
  readonly objekte = input.required<readonly Objekt[]>();
  /**
   * A model, so setting it in changeObjekt() also tells the parent.
   */
  readonly currentObjektId = model.required<number>();

  /** Name or photo of the object: lists read it again. */
  readonly changed = output();
  readonly back = output();

  /**
   * Undefined if the id isn't among the objects, for instance after it was taken off the list.
   */
  protected readonly currentObjekt = computed(() =>
    this.objekte().find(({ id }) => id === this.currentObjektId()),
  );
  protected readonly choices = computed(() =>
    this.objekte().map(({ id, kurzname }) => ({ id, name: kurzname })),
  );
  /**
   * Holds a translation key, not the text; empty means no message.
   */
  protected readonly speichernmeldung = signal('');
  protected readonly spezChild = viewChild.required(SpezifikationenComponent);
  /**
   * A function, so the fields are asked at the moment of leaving, and the child isn't read before
   * the view exists.
   */
  protected readonly unsaved = (): boolean => this.spezChild().changed();
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    // Stops a message timer that is still running when the card goes away.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  protected async changeObjekt(id: number): Promise<void> {
    // If the user stays because of unsaved fields, the id doesn't change and the card keeps its
    // object.
    if (await this.steps.mayClose({ unsaved: this.unsaved })) this.currentObjektId.set(id);
  }

  protected async saveSpez(): Promise<void> {
    // Takes away an earlier success message, which would otherwise stand there while this attempt
    // runs or fails.
    this.speichernmeldung.set('');
    // Numbers have to be settled before anything is written; if they aren't, saving ends here
    // without a message.
    if (!(await this.numbers.settle(this.spezChild().spez()))) return;
    try {
      await this.spezChild().saveSpez(this.currentObjektId());
      this.timerMeldung('DA.OBJECTS.message6');
    } catch (error) {
      await this.notSaved(error);
    }
  }

  protected async presentPrompt({ id, kurzname }: Objekt): Promise<void> {
    const texts = ['DA.OBJECTS.editobject', 'DA.OBJECTS.message8', 'DA.OBJECTS.objectname'];
    // The order of the keys counts: title, message and placeholder are taken out by position.
    const [titel, msg, plzh] = texts.map((key) => this.translate.instant(key));
    const name = await this.overlays.presentPrompt(titel, msg, plzh, kurzname);
    // A cancelled or emptied prompt changes nothing.
    if (!name) return;
    try {
      await renameObjekt(this.db, id, name);
      // Within the same try, so a failure to refresh the cache is reported like a failed rename.
      await this.objects.getObjekteArray();
    } catch (error) {
      await this.notSaved(error);
    }
    // Sent after an error as well: the new name may already be stored when refreshing the cache
    // fails.
    this.changed.emit();
  }

  protected async photoModal({ id, online_id }: Objekt): Promise<void> {
    await this.dialogs.openDialog(CameraPage, {
      pfad: 'objekte',
      id,
      onlineid: online_id,
      objekt_id: id,
      // Passed on as a callback, so lists are told of a new photo while the dialog may still be
      // open.
      changed: () => this.changed.emit(),
    });
  }

  protected loadpagegeb(): Promise<void> {
    const objektid = this.currentObjektId();
    // The parameter is set in the callback, so it is up to leaveFor() when that happens, not to
    // this method.
    return this.steps.leaveFor('DaGebaeudePage', () => this.navParams.setParams({ objektid }));
  }

  private timerMeldung(key: string): void {
    // Saving at 0 ms and again at 2000 ms would otherwise let the first timer wipe the second
    // message at 3000 ms; this way it stays until 5000 ms.
    clearTimeout(this.timer);
    this.speichernmeldung.set(key);
    this.timer = setTimeout(() => this.speichernmeldung.set(''), MESSAGE_TIME);
  }

  private notSaved(error: unknown): Promise<void> {
    // The details go to the log; the user gets a general text that nothing was saved.
    log('Objekt', error);
    return this.overlays.presentAlert(this.translate.instant('GENERAL.ALERTS.nosave'));
  }
}
