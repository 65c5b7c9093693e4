import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../../services/db/db.service';
import { converttoSQLiteDatetime, getlocalDate } from '../../../services/formats/dates';
import type { FaultInfo } from '../../../services/state/parameters.service';
import type { UserEntry } from '../../../services/state/tools.service';
import { getAdressen, userName } from '../../record/people';
import { nameWhere } from '../elements';
import { getPrio, type Prio, standardPrio } from '../priorities';
import { begunWith, loadKategorien, withOwnMain } from './sto-categories';
import { type Fault, faultElement, newFault, placed, storedFault } from './sto-data';

/** Who works with the form, and what the account has set. */
interface Setting {
  readonly userId: number;
  readonly users: readonly UserEntry[];
  readonly conf: (key: string) => string;
}

/** What the form offers for choice. */
export interface StoLists {
  readonly prio: readonly Prio[];
  readonly kategorien: Awaited<ReturnType<typeof loadKategorien>>;
  readonly adressen: Awaited<ReturnType<typeof getAdressen>>;
}

interface OpenedFault extends StoLists {
  readonly record: Fault;
  /** Name of the element. */
  readonly mstname: string;
}

/** The fault as its form starts with it. Nothing when it is gone. */
export async function openFault(
  db: Db,
  translate: TranslateService,
  info: FaultInfo,
  setting: Setting,
): Promise<OpenedFault | undefined> {
  const prio = await getPrio(db, translate, '1');
  const record = info.stoid
    ? await reopened(db, info.stoid, setting)
    : started(info, setting, standardPrio(prio));
  if (!record) return undefined;
  const offered = setting.conf('techstruktur_stoerungen');
  const kategorien = await loadKategorien(db, offered, record);
  const held = info.stoid
    ? withOwnMain(kategorien, record)
    : begunWith(kategorien, offered, record);
  return {
    record: { ...record, ...held },
    mstname: info.stoid
      ? await nameWhere(db, faultElement(record), record.objekt_id)
      : info.mstname,
    prio,
    kategorien,
    adressen: await getAdressen(db, record.adress_id),
  };
}

async function reopened(
  db: Db,
  id: number,
  { userId, users }: Setting,
): Promise<Fault | undefined> {
  const stored = await storedFault(db, id);
  return (
    stored && {
      ...stored,
      edit_time: converttoSQLiteDatetime(getlocalDate()),
      edit_user: userId,
      st_melder: userName(users, stored.create_user) ?? stored.st_melder,
    }
  );
}

function started(
  { ref_id, akt_id, quest_id, beschreibung, ...info }: FaultInfo,
  { userId, users, conf }: Setting,
  prio: Prio | undefined,
): Fault {
  const name = userName(users, userId) ?? '';
  const given = {
    ...placed(info.typ, info.selectedItem, info.selectedObjekt_id),
    ref_id,
    akt_id,
    quest_id,
    beschreibung,
    st_melder: name,
    st_erfasser: name,
  };
  return newFault({ userId, conf, prio }, given);
}

/** The names that are stored beside ids. */
export function namesOf(
  { id, bearbeiter, st_melder2_id, ...record }: Fault,
  users: readonly UserEntry[],
): Pick<Fault, 'st_erfasser' | 'st_melder2'> {
  const st_erfasser = userName(users, bearbeiter) ?? record.st_erfasser;
  // of a stored fault nobody can choose another notifier: his name stays as it came
  const stays = id > 0 || st_melder2_id < 0;
  return {
    st_erfasser,
    st_melder2: stays ? record.st_melder2 : (userName(users, st_melder2_id) ?? ''),
  };
}

/**
 * Keys of the names of what has to be entered before the fault can be saved. What its description has `begun`
 * with may say only what it is about.
 */
export function missingIn(
  { beschreibung, kat, st_prioritaet, ...record }: Fault,
  begun = '',
): string[] {
  const missing = {
    'GENERAL.GENERAL.priority': !st_prioritaet,
    'GENERAL.GENERAL.category2': !kat,
    'STO.EDIT.description': ['', begun.trim()].includes(beschreibung?.trim() ?? ''),
    'STO.EDIT.nofieremail': record.st_melder2_id < 0 && !record.st_melder2,
  };
  return Object.entries(missing).flatMap(([key, is]) => (is ? key : []));
}
