import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { giveUp } from './give-up.ts';

/**
 * `npm test` runs all kinds of tests, also after one has failed, and adds up their results;
 * `npm test unit server` runs the named kinds.
 */
const folder = mkdtempSync(join(tmpdir(), 'tarvo-test-'));
const report = join(folder, 'report');
const KINDS: Readonly<Record<string, string[]>> = {
  unit: [
    'node_modules/@angular/cli/bin/ng.js',
    'test',
    '--watch=false',
    '--quiet',
    '--reporters=default',
    '--reporters=json',
    `--output-file=${report}`,
  ],
  server: [
    '--test',
    '--test-reporter=spec',
    '--test-reporter-destination=stdout',
    '--test-reporter=tap',
    `--test-reporter-destination=${report}`,
    'server/**/*.test.ts',
    'scripts/**/*.test.ts',
  ],
  e2e: [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--root=e2e',
    '--reporter=default',
    '--reporter=json',
    `--outputFile=${report}`,
  ],
};

const wanted = process.argv.slice(2);
const unknown = wanted.filter((kind) => !(kind in KINDS));
if (unknown.length)
  giveUp(`No such tests: ${unknown.join(', ')}. There are: ${Object.keys(KINDS).join(', ')}.`);

let passed = 0;
let failed = 0;
for (const kind of wanted.length ? wanted : Object.keys(KINDS)) {
  console.log(`\n== ${kind} tests`);
  rmSync(report, { force: true });
  const { status } = spawnSync(process.execPath, KINDS[kind]!, { stdio: 'inherit' });
  passed += count(/"numPassedTests":(\d+)|^# pass (\d+)/m);
  // A run that ends badly without naming a test counts as one.
  failed += count(/"numFailedTests":(\d+)|^# fail (\d+)/m) || (status === 0 ? 0 : 1);
}
rmSync(folder, { recursive: true });
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);

function count(pattern: RegExp): number {
  try {
    const [, vitest, node] = pattern.exec(readFileSync(report, 'utf8')) ?? [];
    return Number(vitest ?? node ?? 0);
  } catch {
    return 0;
  }
}
