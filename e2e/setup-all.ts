import { rmSync } from 'node:fs';
import { join, resolve } from 'node:path';

import { getCertificate } from '@vitejs/plugin-basic-ssl';
import type { TestProject } from 'vitest/node';

import { buildApp, TRIAL } from '../scripts/build.ts';
import { needChromium } from '../scripts/chromium.ts';
import type { PhoneKind } from './phone/native';

declare module 'vitest' {
  interface ProvidedContext {
    chromium: string;
    /** The folder of the built app. */
    app: string;
    /** The same for its shared parts alone. */
    gallery: string;
    /** What the tests run on. */
    device: 'browser' | PhoneKind;
    /** With its key, for the app's address on a phone. */
    certificate: string;
  }
}

/** Once before all browser tests. TARVO_APP names a folder of your own for the built app. */
export default async function setup({ provide, vitest }: TestProject): Promise<void> {
  const app = resolve(process.env['TARVO_APP'] ?? TRIAL);
  provide('chromium', needChromium());
  provide('certificate', await getCertificate(join(import.meta.dirname, '../node_modules/.vite')));
  provide('app', app);
  provide('gallery', `${app}-gallery`);
  await Promise.all([buildApp(app), buildApp(`${app}-gallery`, 'gallery')]);
  for (const { name } of vitest.projects)
    rmSync(join(import.meta.dirname, 'failures', name), { recursive: true, force: true });
}
