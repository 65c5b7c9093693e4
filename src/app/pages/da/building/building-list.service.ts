import { computed, inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Category, loadCategories } from '../../../components/places/category-tree';
import { Store } from '../../../platform/store';
import { DbService } from '../../../services/db/db.service';
import { ElementDeletion } from '../../../services/elements/delete.service';
import { entriesLost, type Places } from '../../../services/elements/entries-lost';
import type { Choice } from '../../../services/lists/search';
import {
  choseNoBuilding,
  lastBuilding,
  rememberBuilding,
  rememberObject,
} from '../../../services/places/collection/last-choice';
import { getGebaeude } from '../../../services/places/groups';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { ToolsService } from '../../../services/state/tools.service';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { activeObject, offeredObjects } from '../active-object';
import { BuildingQuestion } from './building-question.service';
import { type Filter, NO_FILTER, treeFilter } from './filter';

/** Building 0 is none. */
export interface Where {
  readonly objekt_id: number;
  readonly geb_id: number;
}

/** What is in a building, as its list needs it. */
interface Elemente {
  readonly etagen: readonly Choice[];
}

/** How a page reads it. */
interface Source<E extends Elemente> {
  /** Key of the configuration value with the top of its categories. */
  readonly root: string;
  readonly read: (where: Where) => Promise<E>;
  /** What has a category. */
  readonly categorized: (elemente: E) => readonly { readonly tech_id: number }[];
}

/**
 * What a page of data collection shows that lists what is in one building: the choice of object and
 * building, what is in it, and what narrows the list. Each page has its own.
 */
@Injectable()
export class BuildingList<E extends Elemente> {
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #deletion = inject(ElementDeletion);
  readonly #overlays = inject(OverlaysService);
  readonly #question = inject(BuildingQuestion);
  readonly #road = inject(UploadRoad);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);
  #source!: Source<E>;

  /** Nothing until the page knows them. */
  readonly objekte = signal<readonly Choice[] | undefined>(undefined);
  readonly gebaeude = signal<readonly Choice[]>([]);
  readonly where = signal<Where>({ objekt_id: 0, geb_id: 0 });
  /** Nothing without an object, and while another building is read. */
  readonly elemente = signal<E | undefined>(undefined);

  readonly filter = signal(NO_FILTER);
  readonly treeFilter = computed(() => treeFilter(this.filter()));
  readonly #kategorien = signal<readonly Category[]>([]);
  readonly #used = computed(() => {
    const elemente = this.elemente();
    return new Set(elemente && this.#source.categorized(elemente).map(({ tech_id }) => tech_id));
  });
  readonly #chosen = computed(() => this.filter().tech_id);
  /** Those that occur, in the order of the tree, and the one that is chosen. */
  readonly kategorien = computed(() => {
    const [used, chosen] = [this.#used(), this.#chosen()];
    return this.#kategorien().filter(
      ({ id, level }) => level === 3 && (used.has(id) || id === chosen),
    );
  });

  async start(source: Source<E>): Promise<void> {
    this.#source = source;
    const root = Number.parseInt(this.#configuration.getConfvalue(source.root)) || 0;
    this.#kategorien.set(await loadCategories(this.#db, root));
    await this.load();
  }

  /** After every change of what is listed. What is chosen stays, unless it is gone. */
  async load(): Promise<void> {
    const asked = this.where();
    const objekte = await offeredObjects(this.#db);
    const objekt_id = has(objekte, asked.objekt_id)
      ? asked.objekt_id
      : await activeObject(this.#db, this.#store, this.#tools);
    const gebaeude = await getGebaeude(this.#db, objekt_id);
    // Another one was chosen meanwhile, and is on its way.
    if (asked !== this.where()) return;
    const geb_id = has(gebaeude, asked.geb_id) ? asked.geb_id : lastBuilding(this.#store, gebaeude);
    if (objekt_id !== asked.objekt_id || geb_id !== asked.geb_id) this.#go({ objekt_id, geb_id });
    // the only one stays chosen when there are others
    if (geb_id) void rememberBuilding(this.#store, geb_id);
    const where = this.where();
    const elemente = objekt_id ? await this.#source.read(where) : undefined;
    if (where !== this.where()) return;

    const { etage_id } = this.filter();
    if (etage_id && !has(elemente?.etagen ?? [], etage_id)) this.narrow({ etage_id: 0 });
    this.gebaeude.set(gebaeude.map(({ id, bezeichnung }) => ({ id, name: bezeichnung })));
    this.elemente.set(elemente);
    this.objekte.set(objekte);
  }

  async chooseObjekt(objekt_id: number): Promise<void> {
    this.#go({ objekt_id: await rememberObject(this.#store, this.#tools, objekt_id), geb_id: 0 });
    await this.load();
  }

  /** 0 is the choice of none. Without an id nothing is chosen any more. */
  async chooseGebaeude(geb_id?: number): Promise<void> {
    this.#go({ ...this.where(), geb_id: geb_id ?? 0 });
    await rememberBuilding(this.#store, geb_id);
    await this.load();
  }

  /**
   * Where something new belongs. Out of no building nobody can move it once the server has it: where
   * there are some and none was chosen, the user is asked. Nothing when he leaves that open.
   */
  async whereNew(): Promise<Where | undefined> {
    const { objekt_id, geb_id } = this.where();
    if (geb_id || choseNoBuilding(this.#store)) return this.where();
    const chosen = await this.#question.ask(objekt_id);
    if (chosen === undefined) return undefined;
    if (this.gebaeude().length) await this.chooseGebaeude(chosen);
    return this.where();
  }

  narrow(filter: Partial<Filter>): void {
    this.filter.update((before) => ({ ...before, ...filter }));
  }

  /** Asks first, with this key and the names in it. */
  async delete(question: string, names: object, places: Partial<Places>): Promise<void> {
    if (this.#road.busy()) return;
    const lost = await entriesLost(this.#db, this.#translate, places);
    const text = `${this.#translate.instant(question, names)} ${lost}`.trim();
    if (!(await this.#overlays.confirm(text))) return;
    this.#overlays.dowait();
    try {
      await this.#deletion.deletePlaces(places);
      await this.load();
    } finally {
      this.#overlays.stopwait();
    }
  }

  #go(where: Where): void {
    this.where.set(where);
    this.elemente.set(undefined);
    this.narrow({ etage_id: 0, tech_id: 0 });
  }
}

/** What the server knows is not deleted here. */
export const isNew = ({ online_id }: { readonly online_id: number }): boolean => !online_id;

const has = (entries: readonly { id: Choice['id'] }[], wanted: number) =>
  entries.some(({ id }) => id === wanted);
