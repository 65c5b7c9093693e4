import {
  Component,
  computed,
  effect,
  inject,
  input,
  model,
  output,
  viewChild,
} from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { imagesOutline, pencilOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { CameraPage } from '../../../components/camera/camera.page';
import { DialogService } from '../../../components/dialog/dialog.service';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { SpezifikationenComponent } from '../../../components/spezifikationen/spezifikationen.component';
import { Back } from '../../../services/back/back.service';
import { PLACES } from '../../../services/elements/kinds';
import { PlaceNames } from '../../../services/places/names.service';
import { type UnsavedForm, whereIn } from '../../../services/unfinished/left-forms';
import { Unfinished } from '../../../services/unfinished/unfinished.service';
import { ListFrameComponent } from '../../list/list-frame.component';
import { SavedMessageComponent } from '../../record/saved-message.component';
import { Saving } from '../../record/saving';

addIcons({ imagesOutline, pencilOutline });

export interface CardPlace {
  readonly id: number;
  readonly online_id: number;
  readonly objekt_id: number;
  readonly name: string;
  readonly bilder: number;
}

/** Keys of the choice's title and of what is said once the fields are saved. */
const KINDS = {
  /** The name stays once the server knows the object. */
  objekte: { title: 'GENERAL.FM.objects', saved: 'DA.OBJECTS.message6', fixedName: true },
  gebaeude: { title: 'GENERAL.FM.buildings', saved: 'DA.BUILDINGS.message2', fixedName: false },
} as const;

/**
 * The card of one place that has no form of its own: its name, photos and user-defined fields. What
 * the page adds stands above the fields, and with `bar` in the bottom bar.
 */
@Component({
  selector: 'place-card',
  imports: [
    BarButtonComponent,
    ChoiceFieldComponent,
    IonButton,
    IonToolbar,
    ListFrameComponent,
    SavedMessageComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  template: `
    @let place = current();
    <list-frame
      farbe="da"
      [page]="page()"
      [titel]="place?.name ?? ''"
      [hasBack]="true"
      [unsaved]="unsaved"
      [form]="unsavedForm"
      (back)="back.emit()"
    >
      <div class="fields">
        <choice-field
          [name]="PLACES[element()].label | translate"
          [title]="kind().title | translate"
          [items]="places()"
          [value]="currentId()"
          (chosen)="choose(+$event)"
        />
        <ng-content />
        <spez-liste #spez [typ]="element()" [targetid]="currentId()" />
      </div>
      @if (spez.spez().length) {
        <ion-toolbar main>
          <saved-message />
          <ion-button expand="block" (click)="saveSpez()">
            {{ 'GENERAL.BUTTONS.addspecifications' | translate }}
          </ion-button>
        </ion-toolbar>
      }
      <ng-container bar>
        <ng-content select="[bar]" />
        @if (place) {
          @if (!place.online_id || !kind().fixedName) {
            <bar-button
              icon="pencil-outline"
              [label]="'DA.OBJECTS.rename' | translate"
              (do)="editName(place)"
            />
          }
          <bar-button
            icon="images-outline"
            state="gc"
            [label]="'REGISTER.photos' | translate"
            [count]="place.bilder"
            (do)="photoModal(place)"
          />
        }
      </ng-container>
    </list-frame>
  `,
  styles: `
    ion-toolbar > * {
      max-width: 720px;
      margin-inline: auto;
    }
  `,
})
export class PlaceCardComponent {
  private readonly dialogs = inject(DialogService);
  private readonly names = inject(PlaceNames);
  private readonly steps = inject(Back);
  private readonly spezChild = viewChild.required(SpezifikationenComponent);
  private readonly message = viewChild(SavedMessageComponent);
  private readonly saving = new Saving(this.message);
  protected readonly PLACES = PLACES;

  /** Route of the module. */
  readonly page = input.required<string>();
  readonly element = input.required<keyof typeof KINDS>();
  /** Those that the card can show, and the one that it shows. */
  readonly places = input.required<readonly CardPlace[]>();
  readonly currentId = model.required<number>();

  /** Its name or its photos: lists read it again. */
  readonly changed = output();
  readonly back = output();

  protected readonly kind = computed(() => KINDS[this.element()]);
  protected readonly current = computed(() =>
    this.places().find(({ id }) => id === this.currentId()),
  );
  protected readonly unsaved = (): boolean => this.spezChild().changed();

  /** For the next start, should the system end the app. */
  protected readonly unsavedForm = (): UnsavedForm => ({
    ...this.form(),
    name: this.current()?.name ?? '',
    fields: this.spezChild().entered(),
  });
  private readonly form = computed(() => ({
    page: this.page(),
    kind: this.element(),
    record_id: this.currentId(),
    opened: {},
    where: whereIn({ objekt_id: this.current()?.objekt_id }),
  }));

  constructor() {
    const unfinished = inject(Unfinished);
    effect(() => {
      if (this.current())
        void unfinished.resume(this.form(), [], ({ fields }) => this.spezChild().enter(fields));
    });
  }

  protected async choose(id: number): Promise<void> {
    if (await this.steps.mayClose({ unsaved: this.unsaved })) this.currentId.set(id);
  }

  protected async saveSpez(): Promise<void> {
    const fields = this.spezChild();
    await this.saving.save({
      numbers: [],
      store: () => fields.saveSpez(this.currentId()),
      says: this.kind().saved,
    });
  }

  protected async editName(place: CardPlace): Promise<void> {
    if (await this.names.rename(this.element(), place)) this.changed.emit();
  }

  protected async photoModal({ id, online_id, objekt_id }: CardPlace): Promise<void> {
    await this.dialogs.openDialog(CameraPage, {
      pfad: this.element(),
      id,
      onlineid: online_id,
      objekt_id,
      changed: () => this.changed.emit(),
    });
  }
}
