import assert from 'node:assert/strict';
import { test } from 'node:test';

import { buildNumber } from './build-number.ts';

test('each version gives a higher build number than the one before, or none', () => {
  const numbers = [
    ['0.0.0', undefined],
    ['0.0.1', 1],
    ['1.2.3', 10203],
    ['1.2.99', 10299],
    ['1.2.100', undefined],
    ['1.3.0', 10300],
    ['12.0.0', 120000],
    ['2.0.0-beta.1', undefined],
    ['2.0', undefined],
  ] as const;
  for (const [version, number] of numbers) assert.equal(buildNumber(version), number, version);
});
