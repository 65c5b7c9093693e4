import type { TranslateService } from '@ngx-translate/core';
import type { Compilable } from 'kysely';

import type { Db } from '../db/db.service';
import { among, qb } from '../db/statements';
import { type Evaluation, EVALUATIONS } from '../evaluation/checks/kinds';
import type { Picture } from '../pictures/queue';
import { FIRST_LOCAL_ID } from '../server/ids';
import { listed, recordName } from '../transfer/upload/record-names';
import { PLACE_KINDS, type PlaceKind, PLACES } from './kinds';
import { RECORDED, recordedOn, STOCK } from './move';

/** Record ids. Floors stand among the rooms. */
export type Places = Record<PlaceKind, readonly number[]>;

/** These outlive the building or room that they stand in. */
const PLANT = ['anlagen', 'teile'] as const;

/** By table: two kinds of quick checks share theirs. */
const EVALUATED: readonly Evaluation[] = Object.values(
  Object.fromEntries(
    Object.values<Evaluation>(EVALUATIONS).map((each) => [each.answers.table, each]),
  ),
);

/** The places with all that is below them. */
export async function withAllBelow(tx: Db, chosen: Partial<Places>): Promise<Places> {
  const idsOf = async (query: Compilable<{ id: number }>) =>
    (await tx.query(query)).rows.map(({ id }) => id);
  // 0 is a record that was never saved, and as a reference it means none
  const saved = (kind: PlaceKind) => (chosen[kind] ?? []).filter((id) => id > 0);

  const objekte = saved('objekte');
  const plant = qb.selectFrom('vrk_anlagen').select('id');
  const anlagen = await idsOf(plant.where('objekt_id', 'in', among(objekte)));
  anlagen.push(...saved('anlagen'));
  const components = qb.selectFrom('vrk_anlagen_teile').select('id');
  const teile = await idsOf(components.where('anlage_id', 'in', among(anlagen)));
  teile.push(...saved('teile'));

  const buildings = qb.selectFrom('vrk_raumbuch_gebaeude').select('id');
  const gebaeude = await idsOf(buildings.where('objekt_id', 'in', among(objekte)));
  gebaeude.push(...saved('gebaeude'));
  const rooms = qb.selectFrom('vrk_raumbuch').select('id');
  const floors = rooms.where('geschoss', '=', 0).where('gebaeude', 'in', among(gebaeude));
  const raeume = [...saved('raeume'), ...(await idsOf(floors))];
  raeume.push(...(await idsOf(rooms.where('geschoss', 'in', among(raeume)))));
  return { objekte, gebaeude, raeume, anlagen, teile };
}

/** The photos that were taken for answers about the places. */
export async function photosOfAnswers(db: Db, places: Places): Promise<readonly Picture[]> {
  const photos: Picture[] = [];
  for (const { elements } of EVALUATED)
    for (const place of PLACE_KINDS) {
      const kind = elements[PLACES[place].column];
      if (!kind || !places[place].length) continue;
      const taken = qb.selectFrom('bilder_protokoll').select(['pfad', 'fname']);
      const { rows } = await db.query(
        taken.where('tp', '=', kind).where('itemid', 'in', among(places[place])),
      );
      photos.push(...rows);
    }
  return photos;
}

/**
 * For the question before places are deleted: no evaluation can bring to the server what was entered
 * about them, and what was recorded on them is nowhere then. Empty where nothing was.
 */
export async function entriesLost(
  db: Db,
  translate: TranslateService,
  chosen: Partial<Places>,
): Promise<string> {
  const places = await withAllBelow(db, chosen);
  let n = (await photosOfAnswers(db, places)).length;
  const count = async (table: string, elements: Evaluation['elements'], entered: string) => {
    const kinds = PLACE_KINDS.filter((place) => PLACES[place].column in elements);
    if (!kinds.length) return;
    const about = kinds.map(
      (place) => `${PLACES[place].column} IN (SELECT value FROM json_each(?))`,
    );
    const { rows } = await db.query<{ n: number }>({
      sql: `SELECT count(*) AS n FROM ${table} WHERE (${about.join(' OR ')}) AND (${entered})`,
      parameters: kinds.map((place) => JSON.stringify(places[place])),
    });
    n += rows[0].n;
  };
  for (const { answers, header, elements } of EVALUATED) {
    await count(answers.table, elements, "punkte >= 0 OR jein <> '' OR bemerkung <> ''");
    if (header) await count(header.table, elements, `${header.remark} <> ''`);
  }
  const names: string[] = [];
  const read = async (
    kind: Parameters<typeof recordedOn>[1],
    where: Partial<Places>,
    deleted: readonly number[] = [],
  ) => {
    const { rows } = await db.query<{ id: number }>(recordedOn(where, kind));
    const left = rows.filter(({ id }) => !deleted.includes(id));
    names.push(...left.map((row) => recordName(translate, kind, row)));
  };
  for (const kind of PLANT) await read(kind, places, places[kind]);
  for (const kind of RECORDED) await read(kind, places);
  // the server knows where all others are
  const fresh = (ids: readonly number[]) => ids.filter((id) => id >= FIRST_LOCAL_ID);
  const made = Object.fromEntries(PLACE_KINDS.map((place) => [place, fresh(places[place])]));
  for (const kind of STOCK) await read(kind, made);
  const texts = [
    n && translate.instant('GENERAL.ALERTS.entrieslost', { n }),
    names.length && translate.instant('GENERAL.ALERTS.placelost', { names: listed(names) }),
  ];
  return texts.filter(Boolean).join(' ');
}
