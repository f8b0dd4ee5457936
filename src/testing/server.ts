import { AppConfig } from '@src/config/app-config';
import { inject, onTestFinished } from 'vitest';

/** A request of the app. One that the partner's middleware forwards is known by the path and body that it forwards. */
export interface SentRequest {
  method: string;
  path: string;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  body: any;
}

interface Rule {
  path: string;
  /** Answers in the server's place, or with nothing to let the request pass. */
  meet(signal: AbortSignal): Promise<Response | void>;
}

export const platformUrl = inject('platformUrl');
const realFetch = window.fetch.bind(window);
/** What the test runner serves; every other address of the app's own origin belongs to the sample platform. */
const APP_FILES = /^\/(assets|build-config|fonts|content-player|node_modules|src|platform|zxing|@|_)/;

let rules: Rule[] = [];
let sent: SentRequest[] = [];
let isOnline = true;
/** Counts the runs of the app: an answer is only for the run that has asked. */
let run = 0;

/**
 * The sample platform as this test's app meets it. A `path` is the beginning of the paths that are meant. A rule can be
 * made before the screen is opened; it holds until the function that it answers is called, or the test ends.
 */
export const server = {
  /** Answers with an error. */
  fail: (path: string, status = 500) => server.answer(path, {}, status),

  /** Answers this instead of what the sample platform would. */
  answer: (path: string, body: unknown, status = 200) =>
    addRule({ path, meet: async () => Response.json(body, { status }) }),

  /** Keeps requests waiting, and lets them pass in the end. */
  hold(path: string): () => void {
    let release!: () => void;
    const released = new Promise<void>((resolve) => (release = resolve));
    const end = addRule({ path, meet: (signal) => Promise.race([released, aborted(signal)]) });
    return () => {
      end();
      release();
    };
  },

  /** What the app has sent so far. */
  requests: (path = '') => sent.filter((request) => request.path.startsWith(path)),
};

function addRule(rule: Rule): () => void {
  const end = () => void (rules = rules.filter((other) => other !== rule));
  rules = [rule, ...rules];
  onTestFinished(end);
  return end;
}

/** Leads the app's requests past the rules to the sample platform. Answers how to end that. */
export function connect(): () => void {
  sent = [];
  isOnline = true;
  window.fetch = send;
  Object.defineProperty(navigator, 'onLine', { get: () => isOnline, configurable: true });
  return () => {
    window.fetch = realFetch;
    Reflect.deleteProperty(navigator, 'onLine');
  };
}

/** The requests that are under way get no answer any more. */
export function dropRequests(): void {
  run++;
}

export function setOnline(value: boolean): void {
  isOnline = value;
  window.dispatchEvent(new Event(value ? 'online' : 'offline'));
}

/** Does `work` without the rules, and forgets its requests. */
export async function undisturbed(work: () => Promise<void>): Promise<void> {
  const before = rules;
  rules = [];
  await work();
  rules = before;
  sent = [];
}

async function send(input: RequestInfo | URL, init: RequestInit = {}): Promise<Response> {
  const url = new URL(input instanceof Request ? input.url : input, document.baseURI);
  const isForPlatform = url.origin === platformUrl || (url.origin === location.origin && !APP_FILES.test(url.pathname));
  if (!isForPlatform) return realFetch(input, init);

  if (!isOnline) throw new TypeError('Failed to fetch');
  const request = describe(url, init);
  sent.push(request);
  const rule = rules.find(({ path }) => request.path.startsWith(path));
  const asker = run;
  try {
    const reply =
      (await rule?.meet(init.signal ?? new AbortController().signal)) ??
      (await realFetch(platformUrl + url.pathname + url.search, init));
    await reply.clone().arrayBuffer();
    return reply;
  } finally {
    if (asker !== run) await new Promise(() => undefined);
  }
}

function describe({ pathname }: URL, { method = 'GET', body }: RequestInit): SentRequest {
  const json = typeof body === 'string' && body.startsWith('{') ? JSON.parse(body) : body;
  const isForwarded = pathname.startsWith(AppConfig.baseUrls.quorvel) && pathname.endsWith('/middleware');
  return isForwarded
    ? { method, path: new URL(json.url).pathname, body: json.body }
    : { method, path: pathname, body: json };
}

const aborted = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
