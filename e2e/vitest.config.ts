import { availableParallelism } from 'node:os';

import { defineConfig } from 'vitest/config';

export default defineConfig({
  cacheDir: '../node_modules/.vite',
  test: {
    include: ['**/*.e2e.ts'],
    globalSetup: './setup-all.ts',
    // Each test has a browser window and a server of its own, so files may run side by side.
    maxWorkers: Math.ceil(availableParallelism() / 2),
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
