import { compare, sendAll } from './end';
import { Random } from './random';
import { Simulation, type Steps } from './simulation';
import { nameRecords } from './start';
import { ACTIVITY_STEPS } from './steps/activities';
import { CHECK_STEPS } from './steps/checks';
import { issueKey } from './steps/keys';
import { OBJECT_STEPS } from './steps/objects';
import { OTHER_STEPS } from './steps/others';
import { PLACE_STEPS } from './steps/places';
import { RECORD_STEPS } from './steps/records';

const STEPS: Steps = {
  ...RECORD_STEPS,
  ...PLACE_STEPS,
  ...OBJECT_STEPS,
  ...CHECK_STEPS,
  ...ACTIVITY_STEPS,
  issueKey: [3, issueKey],
  ...OTHER_STEPS,
};

/** How many steps the app doesn't survive. */
const KILLS = 0.08;

/** A step with numbers of its own: it does the same when others are left out. */
interface Planned {
  /** Its place among all steps of the seed. */
  readonly nr: number;
  readonly name: string;
  readonly seed: number;
  readonly killedAfter: number;
}

export function plan(seed: number, length: number): readonly Planned[] {
  const random = new Random(seed);
  const names = Object.entries(STEPS).flatMap(([name, [weight]]) =>
    Array.from({ length: weight }, () => name),
  );
  return Array.from({ length }, (_, nr) => ({
    nr,
    name: random.pick(names),
    seed: random.below(2 ** 31),
    killedAfter: random.chance(KILLS) ? random.below(60) : Infinity,
  }));
}

interface Outcome {
  readonly problems: readonly string[];
  readonly log: readonly string[];
}

export async function run(steps: readonly Planned[]): Promise<Outcome> {
  vi.useFakeTimers({ toFake: ['Date'] });
  const silent = vi.spyOn(console, 'error').mockReturnValue();
  const sim = await Simulation.begin(nameRecords);
  const dice = vi.spyOn(Math, 'random').mockImplementation(() => sim.random.next());
  try {
    for (const { nr, name, seed, killedAfter } of steps) {
      sim.random = new Random(seed);
      sim.wait(sim.random.below(300));
      sim.killedAfter = killedAfter;
      sim.note(`${nr} ${name}`);
      await STEPS[name][1](sim);
    }
    sim.killedAfter = Infinity;
    await sendAll(sim);
    return { problems: await compare(sim), log: sim.log };
  } catch (error) {
    return { problems: [`FAILED ${(error as Error).stack}`], log: sim.log };
  } finally {
    await sim.end();
    for (const each of [silent, dice]) each.mockRestore();
    vi.useRealTimers();
  }
}

/** What went wrong, without the numbers. */
export const signOf = (problem: string): string =>
  problem
    .split('\n')[0]
    .replace(/r?\d+(x\d+)?/g, '#')
    .replace(/: .* by /, ' by ');

/** Leaves out steps as long as the same goes wrong. */
export async function shrink(steps: readonly Planned[], sign: string): Promise<Planned[]> {
  let left = [...steps];
  for (let size = steps.length >> 1; size; size >>= 1)
    for (let at = 0; at < left.length;) {
      const fewer = left.toSpliced(at, size);
      const { problems } = await run(fewer);
      if (problems.some((each) => signOf(each) === sign)) left = fewer;
      else at += size;
    }
  return left;
}
