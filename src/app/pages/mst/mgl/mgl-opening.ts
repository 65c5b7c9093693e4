import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { among, qb } from '../../../services/db/statements';
import { configuredList } from '../../../services/lists/configured-list';
import { FIRST_LOCAL_ID } from '../../../services/server/ids';
import type { DefectInfo } from '../../../services/state/parameters.service';
import { getAdressen } from '../../record/people';
import { elementOf, nameWhere } from '../elements';
import { getPrio, type Prio, standardPrio } from '../priorities';
import { type Defect, newDefect, storedDefect } from './mgl-data';

/** Who works with the form, and what the account has set. */
interface Setting {
  readonly userId: number;
  readonly conf: (key: string) => string;
}

/** What the form offers for choice, and what it shows beside the defect. */
export interface MglLists {
  readonly prio: readonly Prio[];
  readonly adressen: Awaited<ReturnType<typeof getAdressen>>;
  /** Those that can be chosen, and that of the defect. */
  readonly kategorien: readonly Pick<Row<'vrk_categories'>, 'id' | 'name' | 'spezmangel'>[];
  /** Of the installation, if the defect is on one. */
  readonly gewaehrleistung?: Pick<Row<'vrk_anlagen'>, 'gew_begin' | 'gew_ende'>;
}

interface OpenedDefect extends MglLists {
  readonly record: Defect;
  /** Name of the element. */
  readonly mstname: string;
  /** The building whose plans the server may have, 0 for none. */
  readonly geb_id: number;
}

/** The defect as its form starts with it. Nothing when it is gone. */
export async function openDefect(
  db: Db,
  translate: TranslateService,
  info: DefectInfo,
  { userId, conf }: Setting,
): Promise<OpenedDefect | undefined> {
  const prio = await getPrio(db, translate, '3');
  const start = { userId, prio: standardPrio(prio)?.id ?? 0, days: Number(conf('gew_raid')) || 0 };
  const record = info.mglid ? await storedDefect(db, info.mglid) : newDefect(info, start);
  if (!record) return undefined;
  const offered = configuredList(conf('mangelkats')).map((each) => each.id);
  const anlage = await installation(db, record.anlage_id);
  return {
    record,
    mstname: info.mglid ? await nameWhere(db, elementOf(record), record.objekt_id) : info.mstname,
    prio,
    adressen: await getAdressen(db, record.adress_id),
    kategorien: await loadKategorien(db, [...offered, record.mangeltech_id ?? 0]),
    gewaehrleistung: anlage,
    geb_id: withPlans(
      record.gebaeude_id || anlage?.geb_id || (await buildingOf(db, record.raum_id)),
    ),
  };
}

async function loadKategorien(db: Db, ids: readonly number[]): Promise<MglLists['kategorien']> {
  const all = qb.selectFrom('vrk_categories').select(['id', 'name', 'spezmangel']);
  return (await db.query(all.where('id', 'in', among(ids)))).rows;
}

async function installation(db: Db, id: number | null) {
  if (!id) return undefined;
  const all = qb.selectFrom('vrk_anlagen').select(['geb_id', 'gew_begin', 'gew_ende']);
  return (await db.query(all.where('id', '=', id))).rows.at(0);
}

async function buildingOf(db: Db, raum_id: number | null): Promise<number> {
  if (!raum_id) return 0;
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_raumbuch as raum')
      .innerJoin('vrk_raumbuch as etage', 'etage.id', 'raum.geschoss')
      .select('etage.gebaeude')
      .where('raum.id', '=', raum_id),
  );
  return rows.at(0)?.gebaeude ?? 0;
}

/** The server has no plans of a building that was made here. */
function withPlans(geb_id: number): number {
  return geb_id < FIRST_LOCAL_ID ? geb_id : 0;
}
