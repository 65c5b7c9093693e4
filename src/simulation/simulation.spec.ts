import { appendFileSync, writeFileSync } from 'node:fs';

import { plan, run, shrink, signOf } from './run';

interface Setting {
  readonly seed: number;
  readonly runs: number;
  /** Only these steps of each seed. */
  readonly only?: readonly number[];
  readonly shrink?: boolean;
}

/** What `scripts/test.ts` has read from the command line. */
const setting = JSON.parse(process.env['SIMULATION'] ?? '{"seed":1,"runs":10}') as Setting;
const LENGTH = 80;
const LOG = 'simulation.log';

/** Each kind of failure is shortened once. */
const shortened = new Set<string>();

writeFileSync(LOG, '');

it.each(Array.from({ length: setting.runs }, (_, i) => setting.seed + i))(
  'nothing is lost with seed %i',
  { timeout: 3_600_000 },
  async (seed) => {
    const { only } = setting;
    let steps = plan(seed, LENGTH).filter(({ nr }) => !only || only.includes(nr));
    let outcome = await run(steps);
    const sign = signOf(outcome.problems[0] ?? '');
    const few = only ?? (setting.shrink && sign && !shortened.has(sign));
    if (few && !only) {
      shortened.add(sign);
      steps = await shrink(steps, sign);
      outcome = await run(steps);
    }
    const { log, problems } = outcome;
    appendFileSync(LOG, [`SEED ${seed}`, ...log, ...problems, '', ''].join('\n'));
    if (!problems.length) return;
    const again = `npm test simulation -- --seed ${seed} --runs 1`;
    const nrs = steps.map(({ nr }) => nr).join();
    const told = few
      ? [
          `Again: ${again} --only ${nrs}`,
          ...log.slice(log.indexOf(`${steps[0].nr} ${steps[0].name}`)),
        ]
      : [`${LOG} has all steps. The fewest: ${again} --shrink`];
    const error = new Error([...problems, ...told].join('\n'));
    error.stack = '';
    throw error;
  },
);
