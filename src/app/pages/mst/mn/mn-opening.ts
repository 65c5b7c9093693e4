import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { PLACE_BY_MST } from '../../../services/elements/kinds';
import { converttoJSDate } from '../../../services/formats/dates';
import type { Choice } from '../../../services/lists/search';
import type { MeasureInfo } from '../../../services/state/parameters.service';
import { getAdressen } from '../../record/people';
import { elementName, elementOf } from '../elements';
import { getPrio, type Prio, standardPrio } from '../priorities';
import { type Measure, newestOf, newMeasure, storedMeasure } from './mn-data';

/** What the form offers for choice. */
export interface MnLists {
  readonly prio: readonly Prio[];
  /** The texts that the catalogue has for the category. */
  readonly mnkatalog: readonly Choice[];
  readonly adressen: Awaited<ReturnType<typeof getAdressen>>;
}

/** What a measure is for: the key of its kind, and its name. */
export interface MeasuredOn {
  readonly kind: string;
  readonly name: string;
}

interface OpenedMeasure extends MnLists {
  readonly mn: Measure;
  readonly on: MeasuredOn;
}

/** The measure as its form starts with it. Nothing when it is gone. */
export async function openMeasure(
  db: Db,
  translate: TranslateService,
  info: MeasureInfo,
): Promise<OpenedMeasure | undefined> {
  const prio = await getPrio(db, translate, '0');
  const mn = info.mid
    ? await storedMeasure(db, info.mid)
    : newMeasure(info, { prio: standardPrio(prio)?.id ?? 0, ...(await newestOf(db, info)) });
  if (!mn) return undefined;
  return {
    mn,
    on: await measuredOn(db, mn),
    prio,
    mnkatalog: await katalog(db, mn.stufe),
    adressen: await getAdressen(db, mn.adress_id),
  };
}

async function measuredOn(db: Db, mn: Measure): Promise<MeasuredOn> {
  const { typ, id } = elementOf(mn);
  if (typ === 'Objekt' && mn.stufe > 0) {
    const category = qb.selectFrom('vrk_categories').select('name').where('id', '=', mn.stufe);
    const { rows } = await db.query(category);
    return { kind: 'GENERAL.GENERAL.category', name: rows.at(0)?.name ?? '' };
  }
  const name = await elementName(db, typ, id);
  if (name) return { kind: PLACE_BY_MST[typ].label, name };
  // it is newer than what the device has of the account
  return { kind: PLACE_BY_MST.Objekt.label, name: await elementName(db, 'Objekt', mn.objekt_id) };
}

async function katalog(db: Db, cat_id: number): Promise<Choice[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_massnahmen_katalog')
      .select(['id', 'text as name'])
      .where('stamm', '=', 1)
      .where('cat_id', '=', cat_id),
  );
  return rows;
}

/** Keys of the names of what has to be entered before the measure can be saved. */
export function missingIn({ beschreibung, ultimatum }: Measure): string[] {
  const missing = {
    'MN.EDIT.description': !beschreibung?.trim(),
    'MN.deadline': !converttoJSDate(ultimatum),
  };
  return Object.entries(missing).flatMap(([key, is]) => (is ? key : []));
}
