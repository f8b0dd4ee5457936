/*
 * Runs the handler of the renewal in a real server on this machine, with a second server that
 * plays the sign-in server and gives a fixed reply. The tests look at the status that the app
 * gets, and at a request that is cut off.
 */
import { createServer, request, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { renewal } from './renewal.mjs';

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener);
  // Connections that are kept alive would hold the server open after "close", so they are ended as
  // well.
  onTestFinished(() => void server.close().closeAllConnections());
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test.each([
  ['new tokens', 200, '{"access_token":"new"}', 200],
  ['a page for the time of its maintenance', 200, '<!doctype html>Back soon', 502],
  ['an empty reply', 200, '{}', 502],
  ['a failure', 500, '{"error":"server_error"}', 502],
  ['that the token has run out', 400, '{"error":"invalid_grant"}', 400],
])(
  'only a refusal of the token signs the user out: the sign-in server answers %s',
  async (_, status, body, renewed) => {
    const signIn = await serve((_, response) => response.writeHead(status).end(body));
    const answer = await fetch(await serve(renewal(signIn)), { method: 'POST', body: 'refresh_token=own' });
    expect(answer.status).toBe(renewed);
    if (renewed === 200) expect(await answer.json()).toEqual({ result: { refresh_token: 'own', access_token: 'new' } });
  },
);

test('a request that breaks off in the middle does not end the program', async () => {
  const renew = renewal('http://127.0.0.1:1');
  await new Promise((resolve, reject) => {
    const ask = (url: string) => {
      const cut = request(url, { method: 'POST', headers: { 'Content-Length': 100 } });
      // Only 14 of the promised 100 bytes are sent before the cut, so the handler is still
      // reading. The cut also raises an error on this side, which would end the test run if
      // nothing listened for it.
      cut.on('error', () => undefined).write('refresh_token=', () => cut.destroy());
    };
    void serve((...call) => void renew(...call).then(resolve, reject)).then(ask);
  });
});
