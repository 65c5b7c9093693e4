import assert from 'node:assert/strict';
import { test } from 'node:test';

import { settingsFrom } from './settings.ts';
import { policyFor } from './start-page.ts';

test('what a settings file leaves out is empty, but for what all accounts share', () => {
  const settings = settingsFrom('{ "privacy": { "company": { "name": "Bau" } } }');
  assert.equal(settings.demoUrl, '');
  assert.equal(settings.cloudIdentitySuffix, '.de');
  assert.deepEqual(settings.privacy.company, {
    name: 'Bau',
    street: '',
    town: '',
    phone: '',
    email: '',
  });
  assert.equal(settings.privacy.officer.name, '');
});

test('a settings file with a slip is refused, and the setting named', () => {
  for (const [json, named] of [
    ['{ "demourl": "https://demo.example" }', /"demourl"/],
    ['{ "privacy": { "company": { "name": null } } }', /privacy\.company\.name/],
    ['{ "serverUrls": "https://werk.example" }', /serverUrls/],
    ['{ "supportAccounts": [7] }', /supportAccounts/],
    ['[]', /the file/],
  ] as const)
    assert.throws(() => settingsFrom(json), named);
});

test('the app may call the servers without https that its settings name, and no others', () => {
  const settings = settingsFrom('{ "serverUrls": ["http://werk.example:8080/konto"] }');
  const plain = policyFor('', settings).match(/http:[^ ;]+/g);
  assert.deepEqual(plain, ['http://werk.example:8080']);
});
