import { recordsIn } from './book';
import type { Copy, Simulation } from './simulation';

/** The user uploads these. What the app calls done has to be on the server then, with its photos. */
export async function sends(
  sim: Simulation,
  copies: readonly Pick<Copy, 'name'>[],
  work: () => Promise<unknown>,
): Promise<void> {
  const { book, device, log, net, problems } = sim;
  const all = copies.flatMap(({ name }) => recordsIn(name));
  // of one whose answer got lost there can be a downloaded copy
  const counts = await Promise.all(all.map(async (nr) => (await sim.both(nr)).here.length));
  const nrs = all.filter((_, i) => counts[i] === 1);
  const { here } = await sim.textsOf(nrs);
  const begin = log.length;
  await sim.survives(work);
  if (!log.slice(begin).some((line) => line.startsWith('  done: '))) return;
  const { there } = await sim.textsOf(nrs);
  for (const { text } of book.lost(here, there))
    problems.push(`NOT SENT ${text}, which the app called done`);
  for (const { name, record, by, stored, agreed } of book.photos)
    if (stored && !agreed && by === device.name && nrs.includes(record))
      if (!net.rows('SELECT 1 FROM server_photos WHERE name = ?', name).length)
        problems.push(`NOT SENT ${name} of r${record}, which the app called done`);
}
