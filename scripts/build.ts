import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  cpSync,
  globSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

import type { Environment } from '../src/environments/settings.ts';
import { giveUp } from './give-up.ts';
import { readSettings } from './settings.ts';
import { finishStartPage } from './start-page.ts';

const ROOT = join(import.meta.dirname, '..');
const APP = join(ROOT, 'dist/app');
/** For trying out and for tests: apart from what is handed out, which the shells take on every run. */
export const TRIAL = join(ROOT, 'dist/trial');
const INPUTS = [
  'src/**/*',
  'angular.json',
  'package-lock.json',
  'tsconfig*.json',
  'scripts/start-page.ts',
];
const NO_INPUTS = ['**/*.spec.ts', 'src/testing/**'];
/** Written last into the built app; tells what it was built from. */
const STAMP = 'built-from.txt';

/**
 * Builds the app into the folder, unless what lies there was built from the same files and settings.
 * The configuration "gallery" shows the shared parts in place of the pages.
 */
export async function buildApp(
  folder = TRIAL,
  configuration = 'production',
  settings?: Environment,
): Promise<void> {
  const version = inputVersion(settings);
  if (versionIn(folder) === version) return;

  console.log('Building the app …');
  const next = mkdtempSync(join(tmpdir(), 'tarvo-build-'));
  const ng = join(ROOT, 'node_modules/@angular/cli/bin/ng.js');
  const how = ['--configuration', configuration, '--output-path', next, '--progress', 'false'];
  if (settings) how.push('--define', `TARVO_SETTINGS=${JSON.stringify(JSON.stringify(settings))}`);
  const { stdout, stderr } = await promisify(execFile)(process.execPath, [ng, 'build', ...how], {
    cwd: ROOT,
    maxBuffer: 100_000_000,
  }).catch((error: { stdout: string; stderr: string }) => {
    rmSync(next, { recursive: true });
    console.error(`${error.stdout}\n${error.stderr}`.trim());
    return giveUp('The app could not be built; the reason stands above.');
  });
  // Warnings, with the files they belong to.
  if (stderr) console.error(`${stdout}\n${stderr}`.trim());

  rmSync(folder, { recursive: true, force: true });
  cpSync(join(next, 'browser'), folder, { recursive: true });
  cpSync(join(next, '3rdpartylicenses.txt'), join(folder, '3rdpartylicenses.txt'));
  await finishStartPage(folder, settings);
  writeFileSync(join(folder, STAMP), version);
  rmSync(next, { recursive: true });
}

function inputVersion(settings: Environment | undefined): string {
  const hash = createHash('sha256').update(JSON.stringify(settings ?? null));
  for (const file of globSync(INPUTS, { cwd: ROOT, exclude: NO_INPUTS }).sort()) {
    const path = join(ROOT, file);
    if (statSync(path).isFile()) hash.update(`${file}\0`).update(readFileSync(path)).update('\0');
  }
  return hash.digest('hex');
}

function versionIn(folder: string): string | undefined {
  try {
    return readFileSync(join(folder, STAMP), 'utf8');
  } catch {
    return undefined;
  }
}

/** Builds what is handed out, or for trying out where no settings are named; says which it was. */
export async function buildWithSettings(): Promise<string> {
  const settings = readSettings();
  await buildApp(APP, 'production', settings);
  return settings
    ? `The app has the settings of ${process.env['TARVO_SETTINGS']}.`
    : 'The app is for trying out only: TARVO_SETTINGS names no settings (see README).';
}

if (import.meta.main) console.log(await buildWithSettings());
