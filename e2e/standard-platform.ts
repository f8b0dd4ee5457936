import { readFileSync } from 'node:fs';
import { type IncomingMessage, request, type RequestListener } from 'node:http';
import { buffer } from 'node:stream/consumers';
import Provider from 'oidc-provider';
import { signInSettings } from '../deploy/oidc-provider.mjs';
import { renewal } from '../deploy/renewal.mjs';
import { tokenPayload } from '../sample-platform/tokens';
import { serve, type Served } from './loopback';

const FORM = readFileSync('deploy/login-form.json', 'utf8');
const TOKEN = 'x-authenticated-user-token';
/** That of an account which is to be merged into the former's. */
const SOURCE_TOKEN = 'x-source-user-token';

/**
 * A platform as an operator sets it up: the app at an address of its own, a standard OpenID Connect server, and behind it
 * the API, for which the sample stands in.
 */
export class StandardPlatform {
  appUrl = '';
  private apiUrl = '';
  /** Access tokens that have expired. */
  readonly expired = new Set<string>();
  /** Whether the replies to renewals are lost on their way to the phone. */
  losesRenewals = false;
  /** Whether the login pages cut themselves off from the app that has opened their window. */
  isIsolated = false;
  /** What the app's server was asked for. */
  readonly askedOfSite: string[] = [];
  private servers: Served[] = [];
  /** The tokens that the sample wants to see, by the id of their users. */
  private readonly sampleTokens = new Map<string, string>();

  private constructor(private readonly sample: string) {}

  static async start(sample: string): Promise<StandardPlatform> {
    const platform = new StandardPlatform(sample);
    await platform.listen();
    return platform;
  }

  /** A fresh copy of a sample account; answers its id, with which it signs in. */
  async newAccount(like: string): Promise<string> {
    const reply = await fetch(`${this.sample}/_test/accounts`, { method: 'POST', body: JSON.stringify({ like }) });
    const { userId, access_token } = await reply.json();
    this.sampleTokens.set(userId, access_token);
    return userId;
  }

  /** Renews a session past the app; answers the status. */
  async renew(refresh_token: string): Promise<number> {
    const body = new URLSearchParams({ refresh_token });
    return (await fetch(`${this.apiUrl}/auth/v1/refresh/token`, { method: 'POST', body })).status;
  }

  close(): Promise<unknown> {
    return Promise.all(this.servers.map((server) => server.close()));
  }

  private async listen(): Promise<void> {
    let [site, api]: RequestListener[] = [];
    this.servers = [await serve((...call) => site(...call)), await serve((...call) => api(...call))];
    [this.appUrl, this.apiUrl] = this.servers.map(({ url }) => url);
    site = this.site(this.apiUrl);
    api = this.api(this.apiUrl);
  }

  /** The app's files, with the headers of a real site. */
  private site(apiUrl: string): RequestListener {
    const values = {
      BASE_URL: apiUrl,
      MERGE_ACCOUNT_BASE_URL: apiUrl,
      OAUTH_REDIRECT_URL: `${this.appUrl}/oauth2callback`,
    };
    return async (incoming, response) => {
      const { pathname } = new URL(incoming.url!, this.appUrl);
      this.askedOfSite.push(incoming.url!);
      if (pathname === '/build-config.json') {
        const sample = await (await fetch(this.sample + pathname)).json();
        return response.end(JSON.stringify({ ...sample, ...values }));
      }
      if (pathname === '/oauth2callback') return this.forward(incoming, response, '/oauth2callback.html');
      response.setHeader('Cross-Origin-Opener-Policy', 'same-origin-allow-popups');
      return this.forward(incoming, response);
    };
  }

  private api(apiUrl: string): RequestListener {
    const provider = new Provider(apiUrl, {
      ...signInSettings(this.appUrl, apiUrl),
      findAccount: (_, accountId) => ({ accountId, claims: () => ({ sub: accountId }) }),
    });
    const signIn = provider.callback();
    const renew = renewal(`${apiUrl}/auth/realms/quorvel/protocol/openid-connect/token`);
    const form = FORM.replaceAll('https://app.example.org', this.appUrl).replaceAll(
      'https://platform.example.org',
      apiUrl,
    );
    return async (incoming, response) => {
      const path = incoming.url!;
      if (/^\/(auth\/realms|interaction)\//.test(path)) {
        response.setHeader('X-Frame-Options', 'DENY');
        if (this.isIsolated) response.setHeader('Cross-Origin-Opener-Policy', 'same-origin');
        return signIn(incoming, response);
      }
      if (incoming.method === 'OPTIONS') return this.forward(incoming, response);
      if (path === '/auth/v1/refresh/token') {
        response.setHeader('Access-Control-Allow-Origin', '*');
        if (this.losesRenewals) response.end = () => response.destroy();
        return renew(incoming, response);
      }
      const token = String(incoming.headers[TOKEN] ?? '');
      if (this.expired.has(token)) {
        response.writeHead(401, { 'Access-Control-Allow-Origin': '*' });
        return response.end('{}');
      }
      for (const name of [TOKEN, SOURCE_TOKEN]) {
        const sent = incoming.headers[name];
        if (sent) incoming.headers[name] = this.sampleTokens.get(String(tokenPayload(String(sent))?.['sub']));
      }
      const body = await buffer(incoming);
      if (path === '/api/data/v1/form/read' && JSON.parse(body.toString()).request.subType === 'login') {
        response.writeHead(200, { 'Access-Control-Allow-Origin': '*', 'Content-Type': 'application/json' });
        return response.end(`{"result":{"form":{"data":{"fields":${form}}}}}`);
      }
      return this.forward(incoming, response, path, body);
    };
  }

  private forward(
    incoming: IncomingMessage,
    response: Parameters<RequestListener>[1],
    path = incoming.url!,
    body?: Buffer,
  ): void {
    const { method, headers } = incoming;
    const outgoing = request(this.sample + path, { method, headers }, (reply) => {
      response.writeHead(reply.statusCode!, reply.headers);
      reply.pipe(response);
    });
    outgoing.on('error', () => response.destroy());
    if (body) outgoing.end(body);
    else incoming.pipe(outgoing);
  }
}
