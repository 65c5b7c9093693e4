import { spawnSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

import { giveUp } from './give-up.ts';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

/** The browser named in CHROME_BIN, or the first one on PATH. */
function findChromium(): string | undefined {
  const folders = (process.env['PATH'] ?? '').split(delimiter);
  const candidates = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  return process.env['CHROME_BIN'] || candidates.find(isProgram);
}

/** Finds a browser or installs one, where the system does that without asking anybody. */
export function needChromium(): string {
  const found = findChromium() ?? (install() ? findChromium() : undefined);
  if (found) return found;
  return giveUp(
    'No Chromium found: install it (Debian: apt-get install chromium) or name yours in CHROME_BIN.',
  );
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function install(): boolean {
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '-n'];
  const run = (...command: string[]) => {
    const [program = '', ...args] = [
      ...asRoot,
      'env',
      'DEBIAN_FRONTEND=noninteractive',
      ...command,
    ];
    return spawnSync(program, args, { stdio: ['ignore', 'ignore', 'inherit'] }).status === 0;
  };
  if (!run('apt-get', '--version')) return false;
  console.log('Installing Chromium for the browser tests …');
  run('apt-get', 'update', '-qq');
  return run('apt-get', 'install', '-y', '-qq', 'chromium');
}
