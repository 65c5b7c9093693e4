import { connect } from 'node:net';
import { parseArgs } from 'node:util';

import { buildApp } from './build.ts';
import { giveUp } from './give-up.ts';

/** `npm start`: builds the app where it has changed, then serves it beside the trial server. */
const { port } = parseArgs({
  options: { port: { type: 'string', default: '4200' } },
  strict: false,
}).values;

if (await answers(Number(port)))
  giveUp(`Port ${port} is taken. Choose another: npm start -- --port ${Number(port) + 1}`);
await buildApp();
await import('../server/main.ts');

/** Asks both kinds of address that "localhost" may stand for; a browser does so too. */
function answers(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ port, host: 'localhost' });
    const end = (taken: boolean) => {
      socket.destroy();
      resolve(taken);
    };
    socket.once('connect', () => end(true)).once('error', () => end(false));
  });
}
