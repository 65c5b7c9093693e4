import { networkInterfaces } from 'node:os';
import { parseArgs } from 'node:util';

import { ACCOUNTS, withNewPasswords } from './accounts.ts';
import { startServer } from './server.ts';

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '4200' },
    scale: { type: 'string', default: '300' },
    data: { type: 'string' },
    app: { type: 'string', default: 'dist/trial' },
    lan: { type: 'boolean', default: false },
    control: { type: 'boolean', default: false },
  },
});

const scale = Number(values.scale);
const port = Number(values.port);
if (!Number.isInteger(scale) || scale < 1 || !Number.isInteger(port)) {
  console.error('--scale and --port want whole numbers.');
  process.exit(1);
}
if (values.lan && values.control) {
  console.error(
    '--control lets anybody in the network read and change everything: not with --lan.',
  );
  process.exit(1);
}
const accounts = values.lan ? withNewPasswords(ACCOUNTS) : ACCOUNTS;

const server = await startServer({
  port,
  host: values.lan ? '0.0.0.0' : undefined,
  data: values.data ?? `.data/portfolio-${scale}.sqlite`,
  scale,
  app: values.app || undefined,
  control: values.control,
  accounts,
  log: console.log,
}).catch((error: NodeJS.ErrnoException) => {
  const taken = error.code === 'EADDRINUSE';
  console.error(taken ? `Port ${port} is taken. Choose another with --port.` : error.message);
  process.exit(1);
});

console.log(`${values.app ? 'App and trial server: ' : 'Trial server:         '}${server.url}`);
if (values.lan)
  for (const address of Object.values(networkInterfaces()).flat())
    if (address?.family === 'IPv4' && !address.internal)
      console.log(`From a phone:         http://${address.address}:${port}`);
for (const { user, password, setting } of accounts) {
  const isNew = !ACCOUNTS.some((account) => account.password === password);
  const known = process.env[setting] ? `password of ${setting}` : 'see README';
  console.log(`Account:              ${user}, ${isNew ? `password ${password}` : known}`);
}

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => void server.close().then(() => process.exit(0)));
