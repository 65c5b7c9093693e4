import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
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
  // a whole browser can stumble where the machine is busy; the output names what needed it
  '--retry=1',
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
const failed: string[] = [];
for (const kind of wanted.length ? wanted : Object.keys(KINDS)) {
  const onPhones = kind === 'phone';
  const marked = onPhones && !wanted.length ? ['--testNamePattern=@phones'] : [];
  const settings = { ...(onPhones && { DEVICES: phones }), SIMULATION: JSON.stringify(simulation) };
  run(kind, [...KINDS[kind]!, ...marked], settings);
}
rmSync(folder, { recursive: true });
if (failed.length) console.log(['', 'Failed:', ...failed].join('\n'));
console.log(`\n${passed} passed, ${failed.length} failed`);
process.exit(failed.length ? 1 : 0);

function run(name: string, args: readonly string[], settings = {}): void {
  console.log(`\n== ${name} tests`);
  rmSync(report, { force: true });
  const env = { ...process.env, ...settings };
  const { status } = spawnSync(process.execPath, args, { stdio: 'inherit', env });
  const [done, names] = readReport();
  passed += done;
  // A run that ends badly without naming a test counts as one.
  if (status !== 0 && !names.length) names.push('ended badly');
  failed.push(...names.map((each) => `  ${name}: ${each}`));
}

interface Report {
  readonly numPassedTests: number;
  readonly testResults: readonly {
    readonly name: string;
    readonly message: string;
    readonly assertionResults: readonly {
      readonly status: string;
      readonly fullName: string;
      readonly failureMessages: readonly string[] | null;
    }[];
  }[];
}

/** How many tests have passed, and what is to be said of the others. A run that broke off leaves none or half. */
function readReport(): [number, string[]] {
  try {
    const text = readFileSync(report, 'utf8');
    return text.startsWith('{') ? inVitest(JSON.parse(text)) : inNode(text);
  } catch {
    return [0, []];
  }
}

function inVitest({ numPassedTests, testResults }: Report): [number, string[]] {
  const names = testResults.flatMap(({ name, message, assertionResults }) => {
    const file = relative('.', name);
    const bad = assertionResults.filter(({ status }) => status === 'failed');
    // a file that can't even be read has a message of its own
    if (!bad.length && message) return [`${file}: ${firstLine(message)}`];
    return bad.map((each) => `${file}: ${each.fullName}: ${firstLine(each.failureMessages?.[0])}`);
  });
  return [numPassedTests, names];
}

function inNode(text: string): [number, string[]] {
  const names = [...text.matchAll(/^ *not ok \d+ - (.*)\n *---\n.*\n *type: 'test'$/gm)];
  return [Number(/^# pass (\d+)/m.exec(text)?.[1] ?? 0), names.map(([, name]) => name!)];
}

function firstLine(text = ''): string {
  return text.split('\n')[0]!;
}
