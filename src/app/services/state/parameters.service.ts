import { Injectable } from '@angular/core';

import type { MeasureOrigin } from '../evaluation/checks/measure-origins';

/** What the measure form starts a new measure with. */
export interface MeasureInfo {
  mid: number;
  catid: number;
  selectedObjekt_id: number;
  /** Its `mn_art`. */
  reftyp: MeasureOrigin;
  refid: number;
  /** The duplicate of a service check's category, the rating, or the evaluation once more. */
  komp: number;
  questid: number;
  selectedItem: number;
  /** Kind of the element; without one the category counts. */
  typ?: string;
}

/** What the fault form starts a new fault with. */
export interface FaultInfo {
  stoid: number;
  typ: string;
  mstname: string;
  selectedItem: number;
  selectedObjekt_id: number;
  ref_id: number;
  akt_id: number;
  quest_id: number;
  beschreibung: string;
}

/** What the defect form starts a new defect with. */
export interface DefectInfo {
  mglid: number;
  /** Kind of the element. "tech_id" for a service check: its new defects choose their element. */
  typ: string;
  mstname: string;
  /** The element; for a service check its category. */
  selectedItem: number;
  selectedObjekt_id: number;
  mangeltyp: string;
  mangeltech_id: number;
  /** The evaluation or activity that they were found in, and the defect column that holds it. */
  ref_id: number;
  ref_typ: '' | 'qc_id' | 'qs_id' | 'zb_id' | 'akt_id';
}

/** What one page can hand to the next. */
export interface PageParameters {
  /** Kind of the activity that is opened. */
  typ?: string;
  akt_id?: number;
  /** 1: the activity was found by its code, so the activity list asks for no scan. */
  fromscanner?: number | string;
  /** What the user has in hand: the task that is opened next begins there. */
  element?: { readonly typ: 'anlage' | 'teil' | 'raum' | 'equipment'; readonly rid: number };

  /** An assessment was opened from data collection, to which closing leads back. */
  ausda?: boolean;

  /** What a list is opened for: a new record starts with it, and the list shows those that it would join. */
  faults?: FaultInfo;
  defects?: DefectInfo;
  measures?: MeasureInfo;

  /** The checked-out object whose buildings are shown. */
  objektid?: number;
}

/** Carries values from a page to the one that it opens. Pages inject it as `navParams`. */
@Injectable({ providedIn: 'root' })
export class ParametersService {
  #parameterList: PageParameters = { fromscanner: 0 };

  /**
   * Replaces all values. They arrive a microtask later, which is before the page that is opened in
   * the same step; the caller itself reads no value until then.
   */
  setParams(params: PageParameters): void {
    const list = (this.#parameterList = {});
    queueMicrotask(() => Object.assign(list, params));
  }

  getParam<Key extends keyof PageParameters>(key: Key): PageParameters[Key] {
    return this.#parameterList[key];
  }

  /** Reads a value that holds for one visit: the next one may come from the menu. */
  takeParam<Key extends keyof PageParameters>(key: Key): PageParameters[Key] {
    const value = this.getParam(key);
    if (value !== undefined) this.#parameterList = {};
    return value;
  }

  async ParamsReset(): Promise<true> {
    this.#parameterList = {};
    return true;
  }
}
