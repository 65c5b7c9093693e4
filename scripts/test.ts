import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';

import { giveUp } from './give-up.ts';

/**
 * `npm test` runs all kinds of tests, also after one has failed, and adds up their results;
 * `npm test unit server` runs the named kinds. On phones it takes the main roads alone;
 * `npm test phone` runs all browser tests there, and `npm test phone -- --ios` on one of the two.
 * `npm test simulation -- --seed 700 --runs 500 --shrink` looks for lost work with other seeds.
 */
const folder = mkdtempSync(join(tmpdir(), 'tarvo-test-'));
const report = join(folder, 'report');
const BROWSER = [
  'node_modules/vitest/vitest.mjs',
  'run',
  '--root=e2e',
  '--reporter=default',
  '--reporter=json',
  `--outputFile=${report}`,
];
const UNIT = [
  'node_modules/@angular/cli/bin/ng.js',
  'test',
  '--watch=false',
  '--quiet',
  '--reporters=default',
  '--reporters=json',
  `--output-file=${report}`,
];
const KINDS: Readonly<Record<string, string[]>> = {
  unit: UNIT,
  simulation: [...UNIT, '--include=src/simulation/simulation.spec.ts'],
  server: [
    '--test',
    '--test-reporter=spec',
    '--test-reporter-destination=stdout',
    '--test-reporter=tap',
    `--test-reporter-destination=${report}`,
    'server/**/*.test.ts',
    'scripts/**/*.test.ts',
  ],
  e2e: BROWSER,
  phone: BROWSER,
};

const { positionals: wanted, values: chosen } = parseArgs({
  allowPositionals: true,
  options: {
    ios: { type: 'boolean' },
    android: { type: 'boolean' },
    seed: { type: 'string', default: '1' },
    runs: { type: 'string', default: '10' },
    only: { type: 'string' },
    shrink: { type: 'boolean' },
  },
});
const unknown = wanted.filter((kind) => !(kind in KINDS));
if (unknown.length)
  giveUp(`No such tests: ${unknown.join(', ')}. There are: ${Object.keys(KINDS).join(', ')}.`);
const phones = (['ios', 'android'] as const).filter((each) => chosen[each]).join() || 'ios,android';
const simulation = {
  seed: Number(chosen.seed),
  runs: Number(chosen.runs),
  only: chosen.only?.split(',').map(Number),
  shrink: chosen.shrink,
};

let passed = 0;
let failed = 0;
for (const kind of wanted.length ? wanted : Object.keys(KINDS)) {
  const onPhones = kind === 'phone';
  const marked = onPhones && !wanted.length ? ['--testNamePattern=@phones'] : [];
  const settings = { ...(onPhones && { DEVICES: phones }), SIMULATION: JSON.stringify(simulation) };
  run(kind, [...KINDS[kind]!, ...marked], settings);
}
rmSync(folder, { recursive: true });
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);

function run(name: string, args: readonly string[], settings = {}): void {
  console.log(`\n== ${name} tests`);
  rmSync(report, { force: true });
  const env = { ...process.env, ...settings };
  const { status } = spawnSync(process.execPath, args, { stdio: 'inherit', env });
  passed += count(/"numPassedTests":(\d+)|^# pass (\d+)/m);
  // A run that ends badly without naming a test counts as one.
  failed += count(/"numFailedTests":(\d+)|^# fail (\d+)/m) || (status === 0 ? 0 : 1);
}

function count(pattern: RegExp): number {
  try {
    const [, vitest, node] = pattern.exec(readFileSync(report, 'utf8')) ?? [];
    return Number(vitest ?? node ?? 0);
  } catch {
    return 0;
  }
}
