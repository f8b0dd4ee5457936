/*
 * Signs users in through web pages and turns the outcome into sessions. The password and state
 * pages leave a one-time ticket, whose id travels in the redirect and is then exchanged for a
 * session; the Google path puts the tokens into the redirect directly. Tickets and signed-in
 * browsers live in two maps inside signInRoutes, so they are shared by its handlers and gone after
 * a restart. Return addresses taken from a query pass through returnAddress, and redirects are
 * built by redirect, which carries the caller's state along.
 */
import { randomUUID } from 'node:crypto';
import { REALM, RETURN_PATH, type Credentials } from '../access';
import type { Account, Accounts } from '../accounts';
import { PASSWORD, TEACHER_IDS } from '../data/accounts';
import { Refusal, Reply, type Call, type Json, type Route } from '../http';
import { escapeHtml, page } from '../pages';
import { challengeOf } from '../tokens';

/** The web pages of signing in, and the calls that turn their results into tokens. */
export function signInRoutes(accounts: Accounts, credentials: Credentials): Route[] {
  /** What a finished sign-in page leaves for the app to collect, once. */
  const tickets = new Map<string, { userId: string; challenge: string | null }>();
  // The challenge is read from the address of the current call, so the query with which the
  // sign-in began must survive until the form is posted. A sign-in without one stores null.
  const ticket = (account: Account, call: Call): string => {
    const id = randomUUID();
    tickets.set(id, { userId: account.id, challenge: call.url.searchParams.get('code_challenge') });
    return id;
  };
  /** A sign-in that began with a challenge is only for who knows its answer. */
  const collect = (id: unknown, now: number, verifier?: unknown): Reply => {
    // An unknown or used id gives an empty object, so userId is undefined and the call ends in the
    // same 400 as a wrong verifier.
    const { userId, challenge } = tickets.get(String(id)) ?? {};
    // Deleted before the check, so that a failed attempt uses the ticket up as well and the id can
    // not be tried again with another verifier.
    tickets.delete(String(id));
    // The verifier matters only if the ticket holds a challenge; it is then hashed by challengeOf
    // and must give the stored text.
    if (!userId || (challenge && challenge !== challengeOf(String(verifier))))
      return new Reply(400, { error: 'invalid_grant', error_description: 'The code is not valid.' });
    return new Reply(200, credentials.session(userId, now));
  };

  /** Who has signed in in which browser, by its cookie. */
  const visitors = new Map<string, Account>();

  return [
    [
      `GET ${REALM}/auth`,
      'open',
      (call) => {
        const known = visitors.get(visitorOf(call));
        // A browser that is already known skips the form, unless the caller asks for it with
        // prompt=login.
        if (!known || call.url.searchParams.get('prompt') === 'login') return signInPage(call);
        return redirect(call, returnAddress(call), { code: ticket(known, call) });
      },
    ],
    [
      `POST ${REALM}/auth`,
      'open',
      (call) => {
        const account = accounts.find(String(call.json['username'] ?? ''));
        if (!account || account.isBlocked || call.json['password'] !== PASSWORD) {
          return signInPage(
            call,
            account?.isBlocked ? 'This account is blocked.' : 'The user name or the password is wrong.',
          );
        }
        // Each sign-in with a password gets a fresh random id. The cookie carries only this id;
        // the account stays on the server.
        const visitor = randomUUID();
        visitors.set(visitor, account);
        const reply = redirect(call, returnAddress(call), { code: ticket(account, call) });
        // The path limits the cookie to the addresses below REALM, which include the sign-in and
        // logout routes that read it.
        reply.headers['Set-Cookie'] = `visitor=${visitor}; Path=${REALM}; HttpOnly; SameSite=Lax`;
        return reply;
      },
    ],
    [
      `POST ${REALM}/token`,
      'open',
      ({ json, now }) => {
        if (json['grant_type'] !== 'authorization_code') return new Reply(400, { error: 'unsupported_grant_type' });
        return collect(json['code'], now, json['code_verifier']);
      },
    ],
    [
      `GET ${REALM}/logout`,
      'open',
      (call) => {
        // Forgetting the id is enough: the browser may still send its cookie, but that no longer
        // leads to an account.
        visitors.delete(visitorOf(call));
        return redirect(call, returnAddress(call), {});
      },
    ],
    ['GET /sign-in/exit', 'open', () => page('Cancelled', '<h1>Cancelled</h1><p>You can close this window.</p>')],
    ['GET /sign-in/help', 'open', (call) => helpPage(call)],

    // With an account of Google: the app goes on in a browser tab, which comes back with the tokens themselves.
    [
      'GET /google/auth',
      'open',
      ({ url }) => {
        // Only the path and query of the wanted address go into the link, so the button stays on
        // this origin whatever host the parameter names. The query must be kept, as it holds what
        // the next page needs to find its way back.
        const next = new URL(url.searchParams.get('googleRedirectUrl') ?? '/', url);
        return page(
          'Google',
          `<h1>One moment …</h1><a class="button" href="${escapeHtml(next.pathname + next.search)}">Continue</a>`,
        );
      },
    ],
    [
      'GET /google/sign-in',
      'open',
      (call) => {
        const { searchParams } = call.url;
        const userName = searchParams.get('account');
        // The first visit has no account parameter and shows the choice. Each link there leads
        // back to this same route with the parameter added.
        if (userName === null) return chooseAccount(call, accounts);
        const account = accounts.find(userName);
        // A failure goes to the address in error_callback, which is held to the same rule as
        // redirect_uri.
        if (!account || account.isBlocked)
          return redirect(call, returnAddress(call, 'error_callback'), {
            error_message: 'This account can not sign in.',
          });
        // There is no ticket to collect on this path: both tokens travel in the query of the
        // return address.
        const { access_token, refresh_token } = credentials.session(account.id, call.now);
        return redirect(call, returnAddress(call), { access_token, refresh_token });
      },
    ],

    // With the teacher id of a state.
    ['GET /sso/sign-in', 'open', () => statePage()],
    [
      'POST /sso/sign-in',
      'open',
      (call) => {
        const teacher = String(call.json['teacher'] ?? '').trim();
        // Every accepted teacher id leads to this one sample account, so it must exist in the
        // data; without it each attempt ends on the error page.
        const account = accounts.find('meera.joshi');
        if (!account || !TEACHER_IDS.includes(teacher))
          return redirect(call, '/sso/sign-in/error', { error_message: 'The state does not know this teacher id.' });
        // The second teacher has an account of her own already, which takes over the one of the state.
        if (teacher === TEACHER_IDS[1]) return redirect(call, '/sso/sign-in/merge', { payload: teacher });
        // The id is a ticket like that of the password page, and /v1/sso/create/session exchanges
        // it.
        return redirect(call, '/sso/sign-in/success', { id: ticket(account, call) });
      },
    ],
    ['GET /sso/sign-in/success', 'open', () => page('Done', '<h1>Done</h1><p>You can close this window.</p>')],
    [
      'GET /sso/sign-in/merge',
      'open',
      () =>
        page(
          'Your account',
          '<h1>You have an account already</h1><p>Sign in to it: it will be joined with the one of your state.</p>',
        ),
    ],
    [
      'GET /sso/sign-in/error',
      'open',
      ({ url }) =>
        page('Sign in', `<h1>This did not work</h1><p>${escapeHtml(url.searchParams.get('error_message'))}</p>`),
    ],
    ['GET /v1/sso/create/session', 'open', ({ url, now }) => collect(url.searchParams.get('id'), now)],
    [
      'GET /migrate/user/account',
      'open',
      (call) => {
        // Two headers work together: the token says whose account it is, the other one which
        // teacher id to attach. Both must be known, or nothing is changed.
        const userId = credentials.userOf(call.header('x-authenticated-user-token'), 'access', call.now);
        const teacher = call.header('x-authenticated-user-data');
        const account = accounts.get(userId);
        if (!account || !TEACHER_IDS.includes(teacher))
          throw new Refusal(400, 'MIGRATION_FAILED', 'The accounts can not be joined.');
        // This replaces the list, so an earlier external id is lost. The provider is the first two
        // characters of the teacher id: "xy123" would give "xy".
        account.profile['externalIds'] = [{ id: teacher, idType: 'teacherId', provider: teacher.slice(0, 2) }];
        return { response: 'SUCCESS' };
      },
    ],
  ];
}

/**
 * The name must stand at the start or after "; ", so a cookie called "myvisitor" does not match.
 * Without a match the result is empty, which is no key of visitors, as those are random ids.
 */
const visitorOf = (call: Call): string => /(?:^|; )visitor=([^;]+)/.exec(call.header('cookie'))?.[1] ?? '';

/** The path to which the caller wants to come back; any address but our own return page is refused. */
function returnAddress(call: Call, name = 'redirect_uri'): string {
  const wanted = call.url.searchParams.get(name) ?? RETURN_PATH;
  // A relative path is resolved against our origin. The test by canParse turns malformed text into
  // the refusal below instead of an exception from the URL constructor.
  const address = URL.canParse(wanted, call.origin) ? new URL(wanted, call.origin) : undefined;
  if (address?.origin !== call.origin || address.pathname !== RETURN_PATH)
    throw new Refusal(400, 'INVALID_REDIRECT', 'This address may not be returned to.');
  // Only the path is returned, so a query or fragment in the wanted address is dropped, and
  // redirect starts from an empty query.
  return address.pathname;
}

function redirect(call: Call, path: string, query: Json): Reply {
  const address = new URL(path, call.origin);
  // Values become text here, so an undefined one would arrive as the word "undefined"; callers
  // pass only what they have.
  for (const [name, value] of Object.entries(query)) address.searchParams.set(name, value);
  // The caller's state goes back unchanged, so that it can match the answer to its request. It is
  // set last and would replace a query entry of the same name.
  const state = call.url.searchParams.get('state');
  if (state) address.searchParams.set('state', state);
  // The Location has no host, so the browser stays on the origin it used. It may hold a code or
  // tokens, hence no-store.
  return new Reply(302, '', { Location: address.pathname + address.search, 'Cache-Control': 'no-store' });
}

function signInPage(call: Call, error = ''): Reply {
  const isMerge = call.url.searchParams.get('merge_account_process') === '1';
  // Called for its refusal alone: a wrong return address is reported before anybody types a
  // password, not after.
  returnAddress(call);
  // The form posts to its own address with the full query, which keeps redirect_uri, state and
  // code_challenge for the POST handler. After a failed attempt the user name is filled in again
  // and the status is 401.
  return page(
    'Sign in',
    `<h1>${isMerge ? 'Sign in to the account to be merged' : 'Sign in'}</h1>
    ${error && `<p class="error" role="alert">${escapeHtml(error)}</p>`}
    <form method="post" action="${escapeHtml(call.url.pathname + call.url.search)}">
      <label>User name, e-mail or telephone <input name="username" autocomplete="username" autocapitalize="none" required value="${escapeHtml(call.json['username'])}" /></label>
      <label>Password <input name="password" type="password" autocomplete="current-password" required /></label>
      <button>Sign in</button>
    </form>
    <a class="button" href="/google/auth?googleRedirectUrl=${encodeURIComponent(call.origin + '/google/sign-in')}&amp;client_id=android">Sign in with Google</a>
    ${isMerge ? '<a class="button" href="/sign-in/exit?exit=1">Cancel</a>' : '<a class="button" href="/sso/sign-in">Sign in with your state</a>'}
    <p class="note"><a href="/sign-in/help">Forgot your password?</a></p>`,
    error ? 401 : 200,
  );
}

/** The way back is that of the web portal: the app then starts its own sign-in again. */
function helpPage(call: Call): Reply {
  const back = `${REALM}/auth?client_id=portal&redirect_uri=${encodeURIComponent(call.origin + RETURN_PATH)}`;
  return page(
    'Your password',
    `<h1>Your password</h1>
    <p>All accounts of this sample platform have the password “${PASSWORD}”.</p>
    <a class="button" href="${escapeHtml(back)}">Back to sign-in</a>`,
  );
}

function chooseAccount(call: Call, accounts: Accounts): Reply {
  const link = (userName: string) => {
    // A copy, because setting the parameter on call.url itself would change the call. The rest of
    // the query, with the return addresses and state, stays in each link.
    const address = new URL(call.url);
    address.searchParams.set('account', userName);
    return escapeHtml(address.pathname + address.search);
  };
  const list = accounts
    .samples()
    .map(
      ({ userName, profile }) =>
        `<a class="button" href="${link(userName)}">${escapeHtml(profile['email'] || userName)}</a>`,
    );
  return page(
    'Choose an account',
    `<h1>Choose an account</h1>${list.join('')}<p class="note">This page stands in for Google's.</p>`,
  );
}

/**
 * The form names no action, so it posts to the address it was opened with, where the POST route of
 * the same path takes it.
 */
const statePage = (): Reply =>
  page(
    'Sign in with your state',
    `<h1>Sign in with your state</h1>
    <form method="post">
      <label>Teacher id <input name="teacher" required /></label>
      <button>Sign in</button>
    </form>
    <p class="note">This page stands in for that of a state. It knows the teacher ids ${TEACHER_IDS.join(' and ')}.</p>`,
  );
