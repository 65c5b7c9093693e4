import { FIELD_NAMES } from '../app/services/records/field-names';
import de from '../assets/i18n/de.json';
import { type Book, recordsIn } from './book';
import { DAYS, valueFor } from './kinds';
import type { Simulation } from './simulation';
import { changeNamed } from './steps/others';

const { upload, download } = de.GENERAL.ALERTS;

/** How the user answers a question about records that it names: as somebody who has read it. */
export async function answer(
  sim: Simulation,
  text: string,
  answers: readonly string[],
): Promise<string | undefined> {
  const { book, random, settling } = sim;
  // where they are stands behind their names
  const names = text.replace(/\([^()]*\)/g, '');
  const nrs = recordsIn(names).filter((nr) => book.records.has(nr));
  const { here, there } = await sim.textsOf(nrs);

  if (answers.includes(upload.again)) {
    const known = await Promise.all(
      nrs.map(async (nr) => ((await sim.both(nr)).there.length ? nr : 0)),
    );
    const sent = known.filter(Boolean);
    if (sent.length && !settling && random.chance(0.7)) return upload.later;
    for (const nr of sent) book.records.get(nr)!.doubled = true;
    return upload.again;
  }
  if (answers.includes(upload.same)) {
    const copies = await Promise.all(nrs.map((nr) => sim.both(nr)));
    const own = copies.filter((each) => each.here.some(({ online_id }) => !online_id));
    if (!own.length) return upload.other;
    if (own.length < copies.length) return upload.later;
    book.agree(there, here, 'called it the same');
    return upload.same;
  }
  if (answers.includes(upload.anyway)) {
    if (book.lost(there, here).length && !settling && random.chance(0.6)) return upload.later;
    const isTold = !text.includes(upload.unguarded.split('{{')[0]);
    const replaced = isTold ? there.filter((each) => isNamed(book, text, each)) : there;
    book.agree(replaced, here, 'uploaded all the same');
    const emptied = here.filter((each) => book.entries.get(each)?.emptied);
    book.fillAgain(emptied.filter((each) => isNamed(book, text, each)));
    // somebody goes on working while he thinks about it, unless he agrees to whatever that may be
    if (isTold && !settling && random.chance(0.3)) await changeNamed(sim, nrs);
    return upload.anyway;
  }
  if (answers.includes(download.replace)) {
    const found = [...book.records.values()].filter(({ within }) => nrs.includes(within ?? 0));
    const all = text.includes('Maßnahmen') ? [...nrs, ...found.map(({ nr }) => nr)] : nrs;
    if (book.lost(here, there).length && random.chance(0.7)) return download.keep;
    await sim.givesUp(all, 'replaced by a download', all !== nrs);
    return download.replace;
  }
  // a backup, a signature
  return answers[0];
}

/** Of what was typed there the question shows the value. What it doesn't name has to come to the device. */
function isNamed({ entries, records }: Book, text: string, entered: string): boolean {
  const { record, column } = entries.get(entered)!;
  const isTyped = records.get(record)!.kind in FIELD_NAMES && !['status', 'place'].includes(column);
  if (!isTyped || text.includes('…')) return true;
  const value = valueFor(column, entered);
  return text.includes(DAYS.includes(column) ? value.split('-').reverse().join('.') : value);
}

/**
 * Of what the server doesn't take he deletes in the end what somebody has deleted there, and activities: they
 * were done on another device.
 */
export async function ticks(sim: Simulation, labels: readonly string[]): Promise<number[]> {
  const { book, settling } = sim;
  const gone = (label: string) =>
    recordsIn(label).some((nr) => {
      const { deleted, kind } = book.records.get(nr)!;
      return deleted || kind === 'akt';
    });
  const chosen = settling ? labels.filter(gone) : [];
  const nrs = recordsIn(chosen);
  await sim.givesUp(nrs, 'deleted here too');
  return chosen.map((label) => labels.indexOf(label));
}

/** He confirms what he has begun, but for giving an object back with work in it. */
export const agrees = (text: string): boolean => !text.endsWith(de.DA.OBJECTS.incomplete);
