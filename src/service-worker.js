/**
 * Starts the app without a network: `ngsw-worker.js` keeps the built files, and a page gets those of
 * the version that it began with. This script decides what it is asked, and helps where it gives up.
 */
let ngsw;
self.addEventListener = (type, listener) => {
  if (type === 'fetch') ngsw = listener;
  else EventTarget.prototype.addEventListener.call(self, type, listener);
};
importScripts('ngsw-worker.js');
delete self.addEventListener;

/**
 * Without its list of files `ngsw-worker.js` deletes the app, and a gateway may answer 404 to everything
 * while it restarts. To take the app off on purpose, put `safety-worker.js` in the place of this file.
 */
const load = self.fetch;
self.fetch = async (request) => {
  const reply = await load.call(self, request);
  const lacksList = reply.status === 404 && /\/ngsw\.json\?/.test(request.url);
  return lacksList ? new Response(null, { status: 503 }) : reply;
};

addEventListener('fetch', (event) => {
  if (isFile(event.request)) event.respondWith(answer(event));
});

/** Calls pass by: an upload would tell no progress, and a missing network would be an answer. */
function isFile({ method, url }) {
  return method === 'GET' && url.startsWith(registration.scope) && !url.includes('/login/');
}

async function answer(event) {
  const { mode, url } = event.request;
  const reply = await ask(event)
    // In a full storage it can't write down who asks, but the second time it remembers.
    .catch(() => ask(event))
    .catch(() => Response.error());
  if (reply.status < 400 && reply.type !== 'error') return reply;
  // After an update that broke off it sends new pages to the network alone.
  const kept = await caches.match(mode === 'navigate' ? 'index.html' : url, { ignoreVary: true });
  return kept ?? reply;
}

async function ask(event) {
  const { request, clientId, resultingClientId } = event;
  const waitUntil = (work) => event.waitUntil(work);
  let reply;
  ngsw({
    request,
    clientId,
    resultingClientId,
    waitUntil,
    respondWith: (given) => (reply = given),
  });
  return reply ?? fetch(request);
}
