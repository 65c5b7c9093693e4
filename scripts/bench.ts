import { globSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { chromium } from 'playwright-core';

import type { Measure, Open } from './bench/measure.ts';
import { needChromium } from './chromium.ts';

const RUNS = 7;

/**
 * `npm run bench` runs every `scripts/bench/*.bench.ts` in Chromium and holds the median of several
 * runs against its limit; `npm run bench database` runs the named ones alone.
 */
const wanted = process.argv.slice(2);
const files = globSync('bench/*.bench.ts', { cwd: import.meta.dirname })
  .filter((file) => !wanted.length || wanted.some((name) => file.endsWith(`${name}.bench.ts`)))
  .sort();
let missed = files.length ? 0 : 1;
for (const file of files) {
  const { open } = (await import(`./${file}`)) as { open: Open };
  for (const runs of await repeat(open)) if (!report(runs)) missed++;
}
process.exit(missed ? 1 : 0);

/** The runs of each measurement. */
async function repeat(open: Open): Promise<Measure[][]> {
  // Only a profile on the disk has real files; those of a private window lie in memory.
  const profile = mkdtempSync(join(tmpdir(), 'tarvo-bench-'));
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: needChromium(),
    serviceWorkers: 'block',
  });
  try {
    const run = await open(browser);
    const first = await run(); // warms up and does not count
    const runs: Measure[][] = [];
    for (let i = 0; i < RUNS; i++) runs.push(await run());
    return first.map((_, i) => runs.map((measures) => measures[i]));
  } finally {
    await browser.close();
    rmSync(profile, { recursive: true, force: true });
  }
}

function report(runs: Measure[]): boolean {
  const [first] = runs;
  const ms = median(runs.map((run) => run.ms));
  const ratio = median(runs.map((run) => ('alone' in run ? run.ms / run.alone : 0)));
  const good = 'bar' in first ? ratio <= first.bar : ms <= first.limit;
  const detail =
    'bar' in first
      ? `${ratio.toFixed(2)} times SQLite alone (at most ${first.bar})`
      : `at most ${first.limit} ms`;
  console.log(`${good ? 'pass' : 'FAIL'}  ${first.name}: ${ms.toFixed(0)} ms, ${detail}`);
  return good;
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)];
}
