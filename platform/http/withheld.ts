/** Kinds of requests whose replies the app was given in this run, and those that failed although their server runs. */
const allowed = new Set<string>();
const suspected = new Set<string>();
const PATIENCE = 3000;

/** What a server of another origin has to allow before the app may read its reply. */
interface Question {
  address: URL;
  method: string;
  headers: Headers;
}

/** The server answers, but the browser keeps its replies from the app. */
export class WithheldError extends Error {}

function namesIn(headers: Headers): string {
  const names: string[] = [];
  headers.forEach((_, name) => names.push(name));
  return names.join(', ');
}

/** Such requests all pass, or all fail. The first part of a path tells the servers apart that share an address. */
const kindOf = ({ address: { origin, pathname }, method, headers }: Question): string =>
  [origin, pathname.split('/')[1], method, namesIn(headers)].join(' ');

export const replyArrived = (question: Question): unknown => allowed.add(kindOf(question));

/**
 * Whether a server of another origin runs. The browser reports a reply that it withholds as it does a broken line; only who
 * doesn't wish to read the reply learns that there is one.
 */
export async function runsElsewhere({ origin }: URL): Promise<boolean> {
  if (origin === location.origin) return false;
  const signal = AbortSignal.timeout(PATIENCE);
  return fetch(origin, { mode: 'no-cors', cache: 'no-store', signal }).then(
    () => true,
    () => false,
  );
}

/** Says whose replies to such a question never reach the app, and what would let them through. Nothing when the line fails. */
export async function whyWithheld(question: Question): Promise<string | undefined> {
  const { address, method, headers } = question;
  const kind = kindOf(question);
  if (allowed.has(kind) || !(await runsElsewhere(address))) return undefined;
  // The first time, the line may have been down for a moment.
  const isSure = suspected.has(kind);
  suspected.add(kind);
  if (!isSure) return undefined;
  return `${address.origin}: it has to allow ${location.origin} the method ${method} with the headers ${namesIn(headers)}.`;
}
