import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import { loadSpez, saveSpez } from '../app/components/spezifikationen/spez-data';
import { newMeter } from '../app/pages/en/en-data';
import { rowOf as defectRow } from '../app/pages/mst/mgl/mgl-data';
import { openDefect } from '../app/pages/mst/mgl/mgl-opening';
import { rowOf as measureRow } from '../app/pages/mst/mn/mn-data';
import { openMeasure } from '../app/pages/mst/mn/mn-opening';
import { rowOf as faultRow } from '../app/pages/mst/sto/sto-data';
import { namesOf, openFault } from '../app/pages/mst/sto/sto-opening';
import { newTicket, rowOf as ticketRow, storedTicket } from '../app/pages/mst/ticket/ticket-data';
import { type FormKind, storeRecord } from '../app/pages/record/store-record';
import { type Db, DbService } from '../app/services/db/db.service';
import type { ModuleKind } from '../app/services/elements/kinds';
import {
  newEquipment,
  rowOf as itemRow,
  setBezeichnung,
  storedEquipment,
} from '../app/services/equipment/equipment';
import { converttoSQLiteDatetime, getlocalDate } from '../app/services/formats/dates';
import { saveMeter, storedMeter } from '../app/services/meters/meters';
import { ConfigurationService } from '../app/services/state/configuration.service';
import { ToolsService } from '../app/services/state/tools.service';
import { FIELD, kindOf } from './kinds';

/** Where something new is, and the check that it is found in. */
export interface Spot {
  readonly objekt_id: number;
  readonly raum_id: number;
  /** It is on an installation. */
  readonly anlage_id?: number;
  readonly within?: { readonly kind: keyof typeof FOUND_IN; readonly id: number };
}

/** How measures and defects name a check: by its kind, and in a column. */
const FOUND_IN = {
  quickcheck: ['QuickCheck', 'qc_id'],
  servicecheck: ['ServiceCheck', 'qs_id'],
  zustandsbewertung: ['zb', 'zb_id'],
  akt: ['Standart', 'akt_id'],
} as const;

const NEW = { objekt_id: 1, raum_id: 0 };

/** Stores a record as its form does, a new one with the id 0. Completes with its id. */
export async function saveForm(
  kind: ModuleKind,
  id: number,
  { [FIELD]: value, ...texts }: Readonly<Record<string, string>>,
  spot: Spot = NEW,
): Promise<number> {
  const db = TestBed.inject(DbService);
  const fields = await loadSpez(db, kind, id, '');
  const own = fields.find((each) => each.id === kindOf(kind).field);
  if (own && value !== undefined) own.value = value;
  const saveFields = (target: number, tx: Db) => saveSpez(tx, kind, fields, id, target);

  const userId = TestBed.inject(ToolsService).userId();
  // it is new, and no other has it
  const code = `C${Object.values(texts)[0]}`;
  if (kind === 'energie') {
    const { within: _, ...place } = spot;
    const meter = id
      ? await storedMeter(db, 'id', id)
      : { ...newMeter(code, userId), ...place, tech_id: 1 };
    return meter ? saveMeter(db, { ...meter, ...texts }, saveFields) : 0;
  }
  const row = await ROWS[kind](id, texts, spot, code);
  return storeRecord(db, kind, id, row as never, async (target, tx) => {
    if (kind === 'equipment') await tx.query(setBezeichnung('id', target));
    await saveFields(target, tx);
  });
}

type Rows = Record<
  FormKind,
  (id: number, texts: object, spot: Spot, code: string) => Promise<object>
>;

/** What each form writes of the record that it has opened. */
const ROWS: Rows = {
  async stoerungen(stoid, texts, { within, ...spot }) {
    const { db, translate, setting } = services();
    const inTask = within?.kind === 'akt';
    const found = { ref_id: inTask ? 0 : (within?.id ?? 0), akt_id: inTask ? within.id : 0 };
    const info = { stoid, ...placeOf(spot), ...found, mstname: '', quest_id: 0, beschreibung: '' };
    const record = { ...(await openFault(db, translate, info, setting))!.record, ...texts };
    return faultRow({ ...record, ...namesOf(record, setting.users) });
  },
  async mangel(mglid, texts, { within, ...spot }) {
    const { db, translate, setting } = services();
    const found = {
      ref_typ: within ? FOUND_IN[within.kind][1] : ('' as const),
      ref_id: within?.id ?? 0,
    };
    const kind = { mstname: '', mangeltyp: 'normal', mangeltech_id: 0 } as const;
    const info = { mglid, ...placeOf(spot), ...kind, ...found } as const;
    const { record } = (await openDefect(db, translate, info, setting))!;
    const change = converttoSQLiteDatetime(getlocalDate());
    return defectRow({ ...record, ...(mglid && { change }), ...texts });
  },
  async ticket(id, texts, spot) {
    const { db, userId } = services();
    const made = newTicket({ ...placeOf(spot), ref_id: 0 }, userId, undefined);
    return ticketRow({ ...(id ? (await storedTicket(db, id))! : made), ...texts });
  },
  async massnahmen(mid, texts, { within, objekt_id }) {
    const { db, translate } = services();
    const found = {
      reftyp: within ? FOUND_IN[within.kind][0] : 'Standart',
      refid: within?.id ?? 0,
    };
    const place = { selectedObjekt_id: objekt_id, selectedItem: 0, typ: '' } as const;
    const info = { mid, ...place, ...found, catid: 0, komp: 0, questid: 0 } as const;
    return measureRow({ ...(await openMeasure(db, translate, info))!.mn, ...texts });
  },
  async equipment(id, texts, { objekt_id, raum_id }, code) {
    const { db, userId } = services();
    const item = id ? (await storedEquipment(db, 'id', id))! : newEquipment(code, '', userId);
    const place = raum_id || !id ? { objekt_id, raum_id } : {};
    return itemRow({ ...item, ...place, ...texts }, userId);
  },
};

const placeOf = ({ objekt_id, raum_id, anlage_id }: Spot) => ({
  typ: anlage_id ? 'anlage' : 'raum',
  selectedItem: anlage_id || raum_id,
  selectedObjekt_id: objekt_id,
});

function services() {
  const [tools, conf] = [TestBed.inject(ToolsService), TestBed.inject(ConfigurationService)];
  const userId = tools.userId();
  return {
    db: TestBed.inject(DbService),
    translate: TestBed.inject(TranslateService),
    userId,
    setting: { userId, users: tools.users(), conf: (key: string) => conf.getConfvalue(key) },
  };
}
