/*
 * Shows the rooms in a register with search, code scan and form, and supplies the reads and hooks
 * that the base class `RegisterPage` works with. A building or floor that is missing can be made
 * from the open room form; its id is kept in `made` until that form is left. `giveUp` then takes
 * these ids over and starts deleting the places of no use, and `tidied` holds the promise of that
 * work. `getElement` and `addRaum` wait for it before they open a form.
 */
import { Component, DestroyRef, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { businessOutline, layersOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { loadCategories } from '../../components/places/category-tree';
import { Store } from '../../platform/store';
import { roomWithCode } from '../../services/codes/stored-codes';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { log } from '../../services/log';
import { createBuilding, createFloor } from '../../services/places/create';
import { PlaceNames } from '../../services/places/names.service';
import { ObjectCache } from '../../services/places/objects';
import { choose } from '../../services/places/place';
import { ConfigurationService } from '../../services/state/configuration.service';
import { onChosen } from '../../services/unfinished/unfinished.service';
import { ListCardComponent } from '../list/list-card.component';
import type { OpenedRecord } from '../register/record-data';
import { RecordFormComponent } from '../register/record-form.component';
import type { RegisterLists } from '../register/record-view';
import { RegisterBarComponent } from '../register/register-bar.component';
import { RegisterPage } from '../register/register-page';
import {
  type RegisterSearch,
  RegisterSearchComponent,
} from '../register/register-search.component';
import { RAUM } from './kinds';
import { lastRoom, rememberRoom } from './last-room';
import { deleteUnused } from './made-places';
import { changedRaeume, findRaeume } from './raeume-data';

// Registers both icons with ionicons, so that templates can name them as strings.
addIcons({ businessOutline, layersOutline });

/** The register of rooms. */
@Component({
  selector: 'app-r-liste',
  imports: [
    BarButtonComponent,
    ListCardComponent,
    RecordFormComponent,
    RegisterBarComponent,
    RegisterSearchComponent,
    TranslatePipe,
  ],
  templateUrl: './r-list.page.html',
  providers: [LabelPrinter],
})
export class RListePage extends RegisterPage {
  private readonly configuration = inject(ConfigurationService);
  private readonly names = inject(PlaceNames);
  private readonly objects = inject(ObjectCache);
  private readonly store = inject(Store);

  protected readonly kind = RAUM;
  protected readonly deleteQuestion = 'RAEUME.message6';
  protected readonly filter = signal<RegisterSearch>({ objekt_id: 0, geb_id: 0, name: '' });
  /**
   * Ids that `addInfo` has stored since the last `giveUp`. Floors are under `raeume`, since they
   * are rows of the room table.
   */
  private made = { gebaeude: [] as number[], raeume: [] as number[] };
  /** What was of no use is gone or stays: a form that opens before would offer it. */
  private tidied: Promise<unknown> = Promise.resolve();

  constructor() {
    super();
    // Leaving the page altogether doesn't pass through `backtoListe`, so the clean-up is started
    // here too. If both happen, the second call finds `made` empty and returns.
    inject(DestroyRef).onDestroy(() => this.giveUp());
    // An id of 0 or none at all opens the form for a new room.
    onChosen(({ record_id: id }) => (id ? this.getElement(id) : this.addRaum()));
  }

  protected readElemente = () => changedRaeume(this.db);

  protected async readLists(): Promise<RegisterLists> {
    // A setting that is empty or no number parses to NaN, which becomes 0 here.
    const root = Number.parseInt(this.configuration.getConfvalue('techstruktur_din277_id')) || 0;
    return {
      objekte: this.objects.getObjekteRechte(),
      kategorien: await loadCategories(this.db, root),
    };
  }

  protected async getRaeume(): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    const missing = (kind: string) => `${text(kind)}: ${text('GENERAL.GENERAL.nothere')}`;
    // The texts for a missing building or floor are translated here, as `findRaeume` only gets
    // plain strings to use as headings.
    this.results.set(
      await findRaeume(this.db, this.filter(), {
        gebaeude: missing('GENERAL.FM.building'),
        etage: missing('GENERAL.FM.floor'),
      }),
    );
  }

  protected async scan(): Promise<void> {
    const code = await this.codes.scan('QR_CODE');
    if (!code) return;
    const room = await roomWithCode(this.db, code);
    if (room) await this.getElement(room.id);
    else await this.tell('RAEUME.barcodenotfound', 'info');
  }

  protected override backtoListe(): void {
    // Comes first because `giveUp` still has to ask the open form whether it has unsaved entries.
    this.giveUp();
    super.backtoListe();
  }

  /** Of the buildings and floors that were made for the room, those needn't stay that are of no use. */
  private giveUp(): void {
    // Takes the ids and puts new arrays in their place before anything asynchronous starts: a
    // second call has nothing left to do, and what `addInfo` adds later doesn't get into this run.
    const { made } = this;
    this.made = { gebaeude: [], raeume: [] };
    if (!Object.values(made).flat().length || this.road.busy()) return;
    // whoever leaves a form with entries has agreed to lose them
    const agreed = !!this.form()?.unsaved();
    // `agreed` was read before the first await, while the form was there. This callback runs
    // later, after `deleteUnused` has queried the database.
    const agrees = async (names: string) =>
      agreed ||
      this.overlays.confirm(
        this.translate.instant('RAEUME.withoutroom', { names }),
        undefined,
        this.translate.instant('GENERAL.BUTTONS.delete'),
      );
    // The catch keeps `tidied` from rejecting. Otherwise one failed clean-up would make the awaits
    // in `getElement` and `addRaum` throw, and no form would open.
    this.tidied = deleteUnused(this.db, this.translate, this.deletion, made, agrees).catch(
      (error) => log('deleteUnused', error),
    );
  }

  protected override async getElement(id: number, scanned?: boolean) {
    // This also waits for the answer to the question about deleting, which is part of the same
    // promise.
    await this.tidied;
    return super.getElement(id, scanned);
  }

  protected async addRaum(): Promise<void> {
    await this.tidied;
    // A new room starts with the place and `tech_id` that `remember` stored last.
    const { place, tech_id } = await lastRoom(this.db, this.store);
    this.addElement(place, { tech_id });
  }

  /** Makes a building or floor that is missing, and puts the room there. */
  protected async addInfo(level: 'geb_id' | 'etage_id'): Promise<void> {
    const form = this.form()!;
    const { objekt_id, geb_id: gebaeude } = form.place();
    const bezeichnung = await this.names.ask(level === 'geb_id' ? 'gebaeude' : 'etagen');
    if (!bezeichnung) return;
    // Set from within `create`, because the result of `storing` serves only as a yes or no.
    let id = 0;
    const create = async () => {
      id = await (level === 'geb_id'
        ? createBuilding(this.db, { objekt_id, bezeichnung })
        : createFloor(this.db, { objekt_id, gebaeude, bezeichnung }));
    };
    // who left the form before would leave it behind
    if (!(await this.overlays.storing(create))) return;
    // Noted only after storing has succeeded, so the clean-up doesn't get an id of 0.
    this.made[level === 'geb_id' ? 'gebaeude' : 'raeume'].push(id);
    // Selects the new place in the form; the lists read before don't contain it yet, hence the
    // reload after it.
    form.place.set(choose(form.place(), level, id));
    form.reloadPlaces();
  }

  protected remember({ record, place }: OpenedRecord): Promise<void> {
    return rememberRoom(this.store, { place, tech_id: record.tech_id ?? 0 });
  }
}
