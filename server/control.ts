import type { IncomingMessage, ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';

import { TABLE_NAMES } from '../src/app/services/db/schema.ts';
import { FAULTS, type Fault } from './faults.ts';
import type { TrialServer } from './server.ts';

interface FaultRequest extends Fault {
  readonly call: Parameters<TrialServer['fail']>[0];
  readonly times?: number;
}

/** What `TrialServer` offers, for tests that run elsewhere. */
export async function answerControl(
  server: TrialServer,
  request: IncomingMessage,
  response: ServerResponse,
  { pathname, searchParams }: URL,
): Promise<void> {
  const reply = (status: number, body: unknown) =>
    response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));

  switch (`${request.method} ${pathname}`) {
    case 'POST /control/fail': {
      const { call, times, ...fault } = (await json(request)) as FaultRequest;
      if (!call || !(fault.kind in FAULTS)) return void reply(400, { faults: FAULTS });
      server.fail(call, fault, times);
      return void reply(200, {});
    }
    case 'POST /control/heal':
      server.heal();
      return void reply(200, {});
    case 'GET /control/calls':
      return void reply(200, server.calls);
    case 'GET /control/rows': {
      const table = TABLE_NAMES.find((name) => name === searchParams.get('table'));
      return void (table ? reply(200, server.rows(table)) : reply(404, {}));
    }
    case 'GET /control/signatures':
      return void reply(200, server.signatures());
    case 'GET /control/key-moves':
      return void reply(200, server.keyMoves());
    case 'GET /control/photos':
      return void reply(
        200,
        server.photos().map(({ kette, name, content }) => ({ kette, name, size: content.length })),
      );
    default:
      reply(404, {});
  }
}
