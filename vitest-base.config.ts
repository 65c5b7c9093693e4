import { defineConfig } from 'vitest/config';

/** What a test prints shows only when it fails: many try out errors, which are logged. */
export default defineConfig({ test: { silent: 'passed-only' } });
