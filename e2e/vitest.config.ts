import { availableParallelism } from 'node:os';

import type { ProvidedContext } from 'vitest';
import { defineConfig } from 'vitest/config';

/** What the tests run on; DEVICES=ios,android makes it two phones. */
const devices = (process.env['DEVICES'] ?? 'browser').split(',') as ProvidedContext['device'][];

export default defineConfig({
  cacheDir: '../node_modules/.vite',
  test: {
    globalSetup: './setup-all.ts',
    // Each test has a browser window and a server of its own, so files may run side by side.
    maxWorkers: Math.ceil(availableParallelism() / 2),
    projects: devices.map((device) => ({
      cacheDir: '../node_modules/.vite',
      test: {
        name: device,
        provide: { device },
        include: ['**/*.e2e.ts'],
        testTimeout: 60_000,
        hookTimeout: 60_000,
        // as long as the browser's own waits
        expect: { poll: { timeout: 10_000 } },
      },
    })),
  },
});
