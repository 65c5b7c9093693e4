import { Component, computed, inject, input, linkedSignal, model, output } from '@angular/core';
import { IonButton, IonIcon, IonTextarea, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { personAddOutline } from 'ionicons/icons';

import { DateTimePickerComponent } from '../../components/datum/datetimepicker.component';
import { DialogService } from '../../components/dialog/dialog.service';
import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { FixedFieldComponent } from '../../components/fields/fixed-field.component';
import { AuswahlfeldhelperComponent } from '../../components/select/auswahlfeldhelper.component';
import { askSignature } from '../../components/unterschrift/sppad.component';
import { escapeText } from '../../services/formats/text';
import { LanguageService } from '../../services/language/language.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';
import { ListFrameComponent } from '../list/list-frame.component';
import { Saving } from '../record/saving';
import { KeyCalls } from './key-calls.service';
import { KeyDesk } from './key-desk.service';
import {
  changeHolder,
  changeQuelle,
  changeUser,
  hasHolder,
  type KeyMove,
  lacking,
  newStates,
  stillFrom,
} from './key-move';
import { AUSGABE, holderGroups, type Key, type KeyLists, type KeySource, NOBODY } from './keys';
import { NewHolderPage } from './new-holder.page';
import { SignatureFieldComponent } from './signature-field.component';

addIcons({ personAddOutline });

export interface OpenedKey {
  readonly key: Key;
  readonly quellen: readonly KeySource[];
  /** What the form starts with. */
  readonly move: KeyMove;
}

const TEXTS = {
  issue: {
    titel: 'SCHLUESSEL.giveout',
    user: 'SCHLUESSEL.usergiveoutfrom',
    holder: 'SCHLUESSEL.usergiveoutto',
    datetime: 'SCHLUESSEL.giveoutdatetime',
    saved: 'SCHLUESSEL.issued',
  },
  return: {
    titel: 'SCHLUESSEL.return',
    user: 'SCHLUESSEL.userreturnto',
    holder: 'SCHLUESSEL.userreturnfrom',
    datetime: 'SCHLUESSEL.returndatetime',
    saved: 'SCHLUESSEL.returned',
  },
};

/** A key is given out or comes back, with the signatures of both sides. */
@Component({
  selector: 'key-form',
  imports: [
    AuswahlfeldhelperComponent,
    ChoiceFieldComponent,
    DateTimePickerComponent,
    FixedFieldComponent,
    IonButton,
    IonIcon,
    IonTextarea,
    IonToolbar,
    ListFrameComponent,
    SignatureFieldComponent,
    TranslatePipe,
  ],
  templateUrl: './key-form.component.html',
  styleUrl: './key-form.component.css',
})
export class KeyFormComponent {
  private readonly calls = inject(KeyCalls);
  private readonly desk = inject(KeyDesk);
  private readonly dialogs = inject(DialogService);
  private readonly downloads = inject(DownloadRoad);
  private readonly language = inject(LanguageService);
  private readonly overlays = inject(OverlaysService);
  private readonly saving = new Saving(() => undefined);
  private readonly translate = inject(TranslateService);

  readonly opened = input.required<OpenedKey>();
  readonly lists = model.required<KeyLists | undefined>();

  /** The form is done with; with the key of a text when it was saved. */
  readonly back = output<string>();

  protected readonly key = computed(() => this.opened().key);
  protected readonly move = linkedSignal(() => this.opened().move);
  /** From where the key can come back, as the server said last. */
  protected readonly quellen = linkedSignal(() => this.opened().quellen);
  protected readonly issues = computed(() => this.opened().move.istausgabe === AUSGABE);
  protected readonly texts = computed(() => TEXTS[this.issues() ? 'issue' : 'return']);
  protected readonly hasHolder = computed(() => hasHolder(this.move()));
  protected readonly missing = computed(() =>
    lacking(this.move())
      .map((key) => this.text(key))
      .join(', '),
  );

  protected readonly counts = computed(() => {
    const { key, move } = this.opened();
    const max = move.istausgabe === AUSGABE ? key.max : (this.move().quelle?.max ?? 0);
    return Array.from({ length: max + 1 }, (_, id) => ({ id, name: `${id}` }));
  });
  protected readonly holders = computed(() =>
    holderGroups(
      this.lists()!,
      ['GENERAL.GENERAL.users', 'GENERAL.GENERAL.externalusers'].map((key) => this.text(key)),
    ),
  );
  protected readonly userName = computed(
    () => this.lists()!.users.find(({ id }) => id === this.move().user)?.name ?? '',
  );
  protected readonly stati = computed(() => {
    const { quelle } = this.move();
    const allowed = quelle ? newStates(quelle) : [];
    return this.lists()!.statusliste.filter(({ id }) => allowed.includes(+id));
  });

  readonly unsaved = (): boolean => this.move() !== this.opened().move;

  protected patch(values: Partial<KeyMove>): void {
    this.move.update((move) => ({ ...move, ...values }));
  }

  protected takeUser(id: number): void {
    this.move.update((move) => changeUser(move, id));
  }

  protected takeHolder(id: string | number): void {
    const found = this.holders()
      .flatMap(({ besch }) => besch)
      .find((holder) => holder.id === id);
    const holder = found ? { id: `${found.id}`, name: found.text } : NOBODY;
    this.move.update((move) => changeHolder(move, holder));
  }

  protected changeQuelle(id: string | number): void {
    const quelle = this.quellen().find((each) => each.id === id);
    this.move.update((move) => changeQuelle(move, quelle));
  }

  protected async unterschreiben(image: 'signatureImage1' | 'signatureImage2'): Promise<void> {
    const signature = await askSignature(this.dialogs);
    if (signature === undefined) return;
    if (!signature && !(await this.mayClear(image))) return;
    this.patch({ [image]: signature });
  }

  /** Who cancels may only have wanted to look. */
  private async mayClear(image: 'signatureImage1' | 'signatureImage2'): Promise<boolean> {
    if (!this.move()[image]) return false;
    const name = image === 'signatureImage1' ? this.userName() : this.move().holder.name;
    const question = this.translate.instant('SCHLUESSEL.clearsignature', {
      name: escapeText(name),
    });
    return this.overlays.confirm(question, undefined, this.text('GENERAL.BUTTONS.delete'));
  }

  protected async addnutzer(): Promise<void> {
    const added = await this.dialogs.openDialog(NewHolderPage);
    if (!added) return;
    if (added === 'unclear') return this.readPeople();
    this.lists.update((lists) => ({ ...lists!, ...added.people }));
    this.move.update((move) => changeHolder(move, added.holder));
  }

  private async readPeople(): Promise<void> {
    const lists = await this.downloads.ask(() => this.calls.getScObjekte());
    if (lists) this.lists.set(lists);
  }

  protected async save(): Promise<void> {
    const saved = await this.saving.run({ numbers: [] }, async () => {
      const outcome = await this.desk.save(this.key(), this.move());
      if (outcome === 'declined' && !this.issues()) await this.renewQuellen();
      return outcome === 'saved';
    });
    if (saved) this.back.emit(this.texts().saved);
  }

  /** Somebody else may have brought some of it back. */
  private async renewQuellen(): Promise<void> {
    const quellen = await this.downloads.ask(() => this.calls.getRueckgabeQuelle(this.key()));
    if (!quellen) return;
    this.quellen.set(quellen);
    this.move.update((move) => stillFrom(move, quellen));
  }

  private text(key: string): string {
    this.language.selected();
    return this.translate.instant(key);
  }
}
