import { Injectable } from '@angular/core';

/** What the measure form starts a new measure with. */
export interface MeasureInfo {
  mid: number;
  catid: number;
  selectedObjekt_id: number;
  /** Where the measure comes from: QuickCheck, ServiceCheck, Reinigung, Anlagen or zb. */
  reftyp: string;
  refid: number;
  komp: number;
  questid: number;
  selectedItem: number;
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

/** What one page can hand to the next. */
export interface PageParameters {
  /** Kind of the records or of the element; switches a list page into its filtered mode. */
  typ?: string;
  akt_id?: number;
  /** 1: the activity was found by its code, so the activity list asks for no scan. */
  fromscanner?: number | string;

  /** The evaluation to open, with its name for the title. */
  id?: number;
  qcname?: string;
  qsname?: string;
  zbname?: string;
  /** Opened from an activity, to which closing leads back. */
  ausakt?: boolean;
  /** Opened from data collection, to which closing leads back. */
  ausda?: boolean;

  /** The evaluation whose measures are listed. */
  aid?: number;
  catid?: number;
  komp?: number;
  mninfo?: MeasureInfo;

  /** The element whose measures, faults or defects are listed. */
  selectedItem?: number;
  /** Name of the element's id column. */
  selectedItemTyp?: string;
  ref_id?: number;
  stoinfo?: FaultInfo;
  ticketinfo?: unknown;

  /** With `typ`, `selectedItem` and `ref_id`: what the defect form starts a new defect with. */
  mglid?: number;
  mstname?: string;
  selectedObjekt_id?: number;
  mangeltyp?: string;
  mangeltech_id?: number;
  /** The defect column that holds `ref_id`. */
  ref_typ?: string;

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

  async ParamsReset(): Promise<true> {
    this.#parameterList = {};
    return true;
  }
}
