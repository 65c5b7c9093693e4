import { availableParallelism } from 'node:os';

import type { ProvidedContext } from 'vitest';
import { defineConfig } from 'vitest/config';

/** What the tests run on: DEVICE=ios for an iPhone. */
const device = (process.env['DEVICE'] ?? 'browser') as ProvidedContext['device'];

export default defineConfig({
  cacheDir: '../node_modules/.vite',
  test: {
    provide: { device },
    include: ['**/*.e2e.ts'],
    globalSetup: './setup-all.ts',
    // Each test has a browser window and a server of its own, so files may run side by side.
    maxWorkers: Math.ceil(availableParallelism() / 2),
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
