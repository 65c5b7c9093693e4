import { vi } from 'vitest';

// most take a few milliseconds, but one may have to wait for all others on a busy machine
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });
