// Stands between the app and a standard OpenID Connect server: the app renews its sessions in the platform's own words.
//
//   TOKEN_ENDPOINT=https://login.example.org/token PORT=4310 node deploy/renewal.mjs
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';

/** Answers `POST /auth/v1/refresh/token`. Only a refusal of the token itself has the status 400, which signs the user out. */
export const renewal = (tokenEndpoint) => async (request, response) => {
  // A line that breaks in the middle must not end the program, which serves everybody.
  const form = await text(request).catch(() => '');
  const refresh_token = new URLSearchParams(form).get('refresh_token') ?? '';
  const body = new URLSearchParams({ grant_type: 'refresh_token', client_id: 'android', refresh_token });
  const reply = await fetch(tokenEndpoint, { method: 'POST', body }).catch(() => undefined);
  const answer = await reply?.json().catch(() => undefined);
  // A page, such as that of a server under maintenance, may come with the status 200, too.
  const isRenewed = reply?.ok && answer?.access_token;
  // A server that goes on with the same refresh token needn't repeat it; the app wants it each time.
  const [status, content] = isRenewed
    ? [200, { result: { refresh_token, ...answer } }]
    : answer?.error === 'invalid_grant'
      ? [400, { params: { err: 'INVALID_GRANT' } }]
      : [502, { params: { err: 'SIGN_IN_SERVER' } }];
  response.writeHead(status, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
  response.end(JSON.stringify(content));
};

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { TOKEN_ENDPOINT, PORT = '4310' } = process.env;
  if (!TOKEN_ENDPOINT) throw new Error('Name the token endpoint of the sign-in server in TOKEN_ENDPOINT.');
  createServer(renewal(TOKEN_ENDPOINT)).listen(Number(PORT), '127.0.0.1');
}
