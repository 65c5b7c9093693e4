import { inject, Injectable, signal } from '@angular/core';

import { DbService } from '../../../services/db/db.service';
import { PLACE_BY_COLUMN } from '../../../services/elements/kinds';
import type { ElementColumn } from '../../../services/evaluation/checks/kinds';
import { countByQuestion, countFound, FOUND } from '../../../services/evaluation/counts/found';
import { log } from '../../../services/log';
import { ConfigurationService } from '../../../services/state/configuration.service';
import type { FaultInfo } from '../../../services/state/parameters.service';
import { OpenList } from '../../mst/open-list.service';
import { columnOf, type TaskElement } from './elements';
import { objectOf } from './task-data';
import { TaskStore } from './task.store';
import { equipmentObject } from './tree';

/** Where the faults and defects at an element are counted and listed. */
interface Place {
  readonly akt_id: number;
  readonly column: ElementColumn;
  readonly id: number;
}

const at = ({ column, id }: Place) => ({ [column]: id });

/** The faults and defects that were found at the element in hand, and the ways to them. */
@Injectable()
export class FoundLists {
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #open = inject(OpenList);
  readonly #store = inject(TaskStore);

  /** Nothing for equipment that belongs to no object. */
  readonly place = signal<Place | undefined>(undefined);
  readonly itemSto = signal(0);
  readonly mangelCount = signal(0);
  #objekt_id = 0;

  /** What was found at the element in hand; what is entered there stays as it is. */
  async count(): Promise<void> {
    const element = this.#store.element();
    if (!element) return;
    try {
      await this.#locate(element);
      const [place, own] = [this.place(), this.#own(element)];
      const faults = place
        ? await countByQuestion(this.#db, FOUND.getStoCountAkts(place.akt_id, at(place)))
        : new Map<number, number>();
      const defects = own
        ? await countFound(this.#db, FOUND.getMglCountAkt(own.akt_id, at(own)))
        : 0;
      if (this.#store.element() !== element) return;
      this.itemSto.set([...faults.values()].reduce((sum, count) => sum + count, 0));
      this.mangelCount.set(defects);
      for (const answer of this.#store.answers()) answer.sto = faults.get(answer.question.id) ?? 0;
    } catch (error) {
      log('getStoCount', error);
    }
  }

  async #locate(element: TaskElement): Promise<void> {
    const { objekte, akt_id } = this.#store.task()!;
    const { typ, rid } = element;
    const equipment = typ === 'equipment';
    const objekt_id = equipment
      ? equipmentObject(objekte, rid)
      : await objectOf(this.#db, typ, rid);
    if (this.#store.element() !== element) return;
    this.#objekt_id = objekt_id;
    // equipment itself has no faults: they are those of its object
    const place = equipment
      ? { akt_id, column: 'objekt_id' as const, id: objekt_id }
      : this.#own(element);
    this.place.set(objekt_id ? place : undefined);
  }

  /** The element itself; equipment has no defects. */
  #own({ typ, rid }: TaskElement): Place | undefined {
    const column = columnOf(typ);
    if (column === 'equipment_id') return undefined;
    return { akt_id: this.#store.task()!.akt_id, column, id: rid };
  }

  /** What a new fault starts with, of a question or (0) of the whole element. */
  faultInfo(quest_id: number): FaultInfo | undefined {
    const [element, place] = [this.#store.element(), this.place()];
    if (!element || !place) return undefined;
    return {
      stoid: 0,
      typ: PLACE_BY_COLUMN[place.column].mst,
      mstname: element.name,
      selectedItem: place.id,
      selectedObjekt_id: this.#objekt_id,
      ref_id: 0,
      akt_id: place.akt_id,
      quest_id,
      // the fault itself knows only the object
      beschreibung: element.typ === 'equipment' ? `${element.name}: ` : '',
    };
  }

  async faults(): Promise<void> {
    const stoinfo = this.faultInfo(0);
    if (stoinfo) await this.#open.faults(stoinfo);
  }

  async defects(): Promise<void> {
    const { akt_id, tx_typ } = this.#store.task()!;
    const element = this.#store.element()!;
    const maintenance = tx_typ === 'wartung';
    const category = this.#configuration.getConfvalue('techstruktur_mangelih');
    await this.#open.defects({
      mglid: 0,
      typ: element.typ,
      mstname: element.name,
      selectedItem: element.rid,
      selectedObjekt_id: this.#objekt_id,
      mangeltyp: maintenance ? 'ih' : 'gw',
      mangeltech_id: maintenance ? Number(category) || 0 : 0,
      ref_id: akt_id,
      ref_typ: 'akt_id',
    });
  }
}
