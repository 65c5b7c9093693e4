import { Component, computed, inject, input, type OnInit, signal } from '@angular/core';
import { IonInput } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CreateBarComponent } from '../../../components/bar/create-bar.component';
import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { AuswahlfeldhelperComponent } from '../../../components/select/auswahlfeldhelper.component';
import { SelectComponent } from '../../../components/select/select.component';
import { DbService } from '../../../services/db/db.service';
import {
  floorNode,
  installationNode,
  roomNode,
  type TreeNode,
} from '../../../services/evaluation/tree/tree-node';
import { escapeText } from '../../../services/formats/text';
import { LanguageService } from '../../../services/language/language.service';
import { log } from '../../../services/log';
import { createInstallation, createRoom } from '../../../services/places/create';
import {
  findIn,
  getEtagen,
  getKategorien,
  type Group,
  type Named,
} from '../../../services/places/groups';
import { OverlaysService } from '../../../services/screen/overlays.service';

interface NoNode {
  readonly id?: undefined;
}

interface Created {
  /** The new room or installation; 0 when the user went back. */
  elementid: number;
  katid: number;
  /** Name of an installation's category. */
  katname?: string;
  geschossid: number;
  /** The room's floor, if the caller's tree lacks it. */
  geschossObjekt: TreeNode | NoNode;
  neueElementObjekt: TreeNode | NoNode;
}

const NOTHING: Created = {
  elementid: 0,
  katid: 0,
  geschossid: 0,
  geschossObjekt: {},
  neueElementObjekt: {},
};

/** Makes a room, with its floor if need be, or an installation that an evaluation has come upon. */
@Component({
  selector: 'app-ersteller',
  imports: [
    AuswahlfeldhelperComponent,
    CreateBarComponent,
    DialogFrameComponent,
    IonInput,
    SelectComponent,
    TranslatePipe,
  ],
  templateUrl: './ersteller.page.html',
})
export class ErstellerPage implements OnInit {
  readonly dialog = inject<DialogRef<Created>>(DialogRef);
  private readonly db = inject(DbService);
  private readonly language = inject(LanguageService);
  private readonly overlays = inject(OverlaysService);
  private readonly translate = inject(TranslateService);

  /** "raum" makes a room, everything else an installation. */
  readonly typ = input('');
  readonly katids = input<readonly number[]>([]);
  /** The floors of the building that the caller's tree holds already. */
  readonly geschosse = input<readonly Pick<TreeNode, 'id'>[]>([]);
  readonly gebid = input(0);
  readonly objekt_id = input(0);
  readonly farbe = input('qs');

  protected readonly isRoom = computed(() => this.typ() === 'raum');
  protected readonly name = signal('');
  /** The building's floors; without them nobody can say whether a new one is needed. */
  protected readonly floors = signal<readonly Named[] | undefined>(undefined);
  /** 0 for a new one. */
  protected readonly floor = signal(0);
  protected readonly floorChoices = computed(() => {
    this.language.selected();
    const bezeichnung: string = this.translate.instant('GENERAL.FM.createfloor');
    return [...(this.floors() ?? []), { id: 0, bezeichnung }];
  });
  protected readonly floorName = signal('');
  protected readonly kategorien = signal<readonly Group[]>([]);
  protected readonly katid = signal(0);
  protected readonly katname = computed(
    () => findIn(this.kategorien(), this.katid())?.item.text ?? '',
  );
  protected readonly missing = computed(() => {
    this.language.selected();
    const needed = {
      'GENERAL.GENERAL.name': this.name().trim(),
      ...(this.isRoom() && !this.floor()
        ? { 'GENERAL.FM.floorname': this.floors() && this.floorName().trim() }
        : {}),
      'GENERAL.GENERAL.category': this.katid(),
    };
    return Object.entries(needed)
      .flatMap(([key, value]) => (value ? [] : (this.translate.instant(key) as string)))
      .join(', ');
  });
  private saving = false;

  constructor() {
    this.dialog.unsaved = () => (this.name() || this.floorName()) !== '';
  }

  async ngOnInit(): Promise<void> {
    await Promise.all([this.loadFloors(), this.loadKategorien()]);
  }

  protected async save(): Promise<void> {
    if (this.saving) return;
    this.saving = true;
    this.overlays.dowait();
    try {
      this.dialog.close(await (this.isRoom() ? this.saveRoom() : this.saveInstallation()));
    } catch (error) {
      log('save', error);
      const text = this.translate.instant('GENERAL.ALERTS.nosave');
      const header = this.translate.instant('GENERAL.ALERTS.error');
      await this.overlays.presentAlert(`${text}: ${escapeText(error)}`, header);
    } finally {
      this.overlays.stopwait();
      this.saving = false;
    }
  }

  protected cancelModal(): void {
    this.dialog.close(NOTHING);
  }

  private async saveRoom(): Promise<Created> {
    const room = {
      objekt_id: this.objekt_id(),
      bezeichnung: this.name(),
      tech_id: this.katid(),
    };
    const chosen = this.floors()?.find(({ id }) => id === this.floor());
    const floor = {
      bezeichnung: chosen?.bezeichnung ?? this.floorName(),
      gebaeude: this.gebid(),
    };
    const { id, geschoss } = await createRoom(this.db, { ...room, geschoss: chosen?.id ?? floor });
    const isShown = this.geschosse().some((node) => node.id === geschoss);
    return {
      elementid: id,
      katid: room.tech_id,
      geschossid: geschoss,
      geschossObjekt: isShown ? {} : floorNode({ ...floor, id: geschoss }),
      neueElementObjekt: roomNode({ ...room, id, geschoss }),
    };
  }

  private async saveInstallation(): Promise<Created> {
    const installation = {
      objekt_id: this.objekt_id(),
      name: this.name(),
      tech_id: this.katid(),
      geb_id: this.gebid(),
    };
    const katname = this.katname();
    const id = await createInstallation(this.db, installation);
    return {
      ...NOTHING,
      elementid: id,
      katid: installation.tech_id,
      katname,
      neueElementObjekt: installationNode({ ...installation, id }),
    };
  }

  private async loadFloors(): Promise<void> {
    if (!this.isRoom()) return;
    const floors = await getEtagen(this.db, this.gebid(), this.objekt_id());
    this.floor.set(floors[0]?.id ?? 0);
    this.floors.set(floors);
  }

  private async loadKategorien(): Promise<void> {
    this.kategorien.set(await getKategorien(this.db, this.katids()));
  }
}
