import { Component, computed, inject, input, type OnInit, signal } from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { PlaceSelectComponent } from '../../../components/places/place-select.component';
import { SelectComponent } from '../../../components/select/select.component';
import { DbService } from '../../../services/db/db.service';
import {
  installationNode,
  roomNode,
  type TreeNode,
} from '../../../services/evaluation/tree/tree-node';
import {
  findIn,
  firstBuilding,
  getAnlagen,
  getGebaeude,
  getRaume,
  type Group,
  type ListedPlace,
  type Named,
} from '../../../services/places/groups';

interface Choice {
  /** Its id is 0 when the user went back. */
  itemList: TreeNode | { id: 0 };
  /** Name of an installation's category. */
  katname: string;
}

const TEXTS = {
  raum: {
    select: 'GENERAL.FM.selectroom',
    exchange: 'GENERAL.FM.exchangeroom',
  },
  anlage: {
    select: 'ANLAGEN.selectunit',
    exchange: 'ANLAGEN.exchangeunit',
  },
};

/** Closes with a room or installation of the object that a quick check doesn't have yet. */
@Component({
  selector: 'app-qc-auswahlhelper',
  imports: [
    DialogFrameComponent,
    IonButton,
    IonToolbar,
    PlaceSelectComponent,
    SelectComponent,
    TranslatePipe,
  ],
  templateUrl: './qc-auswahlhelper.page.html',
})
export class QcAuswahlhelperPage implements OnInit {
  readonly dialog = inject<DialogRef<Choice>>(DialogRef);
  private readonly db = inject(DbService);
  private readonly translate = inject(TranslateService);

  /** "raum" or "anlage". */
  readonly typ = input('');
  readonly objekt_id = input(0);
  /** The building to begin with. */
  readonly gebid = input(0);
  /** The elements of the check, which are not offered. */
  readonly ids = input<readonly number[]>([]);
  /** The chosen one takes the place of another. */
  readonly exchange = input(false);
  /** The categories of the check. */
  readonly katids = input<readonly number[]>([]);
  /** Only elements of these categories are offered. */
  readonly special = input(false);

  protected readonly isRoom = computed(() => this.typ() === 'raum');
  protected readonly texts = computed(() => (this.isRoom() ? TEXTS.raum : TEXTS.anlage));
  protected readonly buildings = signal<readonly Named[]>([]);
  protected readonly geb_id = signal(0);
  /** Floors with rooms, or categories with installations, once they are read. */
  protected readonly groups = signal<readonly Group<ListedPlace>[] | undefined>(undefined);
  protected readonly selectedItem = signal(0);
  protected readonly chosen = computed(() => findIn(this.groups() ?? [], this.selectedItem()));

  private readonly offered = computed(() => ({
    without: this.ids(),
    archived: false as const,
    categories: this.special() ? this.katids() : undefined,
  }));

  async ngOnInit(): Promise<void> {
    if (this.isRoom()) {
      const buildings = await getGebaeude(this.db, this.objekt_id());
      this.buildings.set(buildings);
      const first = firstBuilding(buildings, this.gebid());
      if (first) await this.changeGeb(first);
    } else
      this.groups.set(
        await getAnlagen(this.db, this.objekt_id(), {
          ...this.offered(),
          noBuilding: this.translate.instant('GENERAL.FM.nobuilding'),
        }),
      );
  }

  protected async changeGeb(id: number): Promise<void> {
    this.geb_id.set(id);
    this.selectedItem.set(0);
    this.groups.set(undefined);
    const groups = await getRaume(this.db, id, this.offered());
    // Another building may be chosen by now.
    if (this.geb_id() === id) this.groups.set(groups);
  }

  /** Emptying the field leaves the choice as it is. */
  protected getid(id: number): void {
    if (id > 0) this.selectedItem.set(id);
  }

  protected closeModal(): void {
    const chosen = this.chosen();
    if (!chosen) return;
    const { item, group } = chosen;
    if (this.isRoom()) {
      const room = { ...item, bezeichnung: item.name, geschoss: group.id };
      this.dialog.close({ itemList: roomNode(room), katname: '' });
    } else this.dialog.close({ itemList: installationNode(item), katname: group.text });
  }

  protected backModal(): void {
    this.dialog.close({ itemList: { id: 0 }, katname: '' });
  }
}
