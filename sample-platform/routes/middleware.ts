/*
 * Stands between the app and the platform: it unwraps the address and request inside each call,
 * answers from the content and the pages directly, and wraps the result in an envelope. Searches
 * are put in an order that suits the user, and one without hits may be repeated with corrected
 * spelling. Suggestions and corrections work with the titles, and the words for corrections are
 * gathered once when the module loads.
 */
import type { Accounts } from '../accounts';
import { forMeasuring } from '../content/library';
import { records } from '../content/records';
import { wordsOf } from '../content/search';
import { STATE_TENANT } from '../data/organisations';
import { envelope, Refusal, Reply, type Call, type Json, type Route } from '../http';
import type { Content } from './content';
import type { Pages } from './pages';

const PREFIX = '/quorvel/api/v1/vesk';
/** So many hits are answered where a search names no limit. */
const PAGE = 100;

/** Words of the titles, for suggestions and corrections. */
const titles = [...records.values()]
  .filter((record) => record['visibility'] === 'Default' && record['status'] === 'Live')
  .filter((record) => !forMeasuring.has(record['identifier']))
  .map((record) => String(record['name']));
/**
 * Words of one or two letters are left out, so a correction never proposes them.
 */
const vocabulary = [...new Set(titles.flatMap(wordsOf))].filter((word) => word.length > 2);

/** The partner's middleware: it makes requests to the platform on behalf of the app, and wraps their answers. */
export function middlewareRoutes(content: Content, pages: Pages, accounts: Accounts): Route[] {
  // A request with its own sort order goes straight through. Otherwise the search is asked for as
  // many hits as there are records, and the part wanted is cut out after the ordering; cutting
  // first would order each part only within itself.
  const librarySearch = (request: Json, call: Call) => {
    if (Object.keys(request['sort_by'] ?? {}).length) return content.search(criteria(request), call);
    const { offset = 0, limit = PAGE, languageCode } = request;
    const found = content.search({ ...criteria(request), offset: 0, limit: records.size }, call);
    return { ...found, content: byUse(found.content, languageCode).slice(offset, offset + limit) };
  };
  // The state's teachers first get the courses that have a batch for them.
  const page = (request: Json, call: Call) => {
    // Others get the usual page. For the state's teachers the sections of the request are replaced
    // by a single one, whose name is repeated in `ssoSectionId`.
    if (!request['filters']?.createdFor?.includes(STATE_TENANT)) return pages.assemble(request, call);
    const sections = { 'state-courses': { filters: { 'batches.createdFor': [STATE_TENANT] } } };
    return { ...pages.assemble({ ...request, sections }, call), ssoSectionId: 'state-courses' };
  };
  // The keys are the only inner paths that are forwarded; the route refuses any other.
  const inner: Record<string, (request: Json, call: Call) => Json> = {
    '/api/content/v1/search': librarySearch,
    '/api/data/v1/page/assemble': (request, call) => ({ response: page(request, call) }),
  };

  return [
    [
      `POST ${PREFIX}/request/middleware`,
      'open',
      (call) => {
        const handler = inner[innerPath(call)];
        if (!handler) throw new Refusal(400, 'INVALID_REQUEST', 'The middleware does not forward this request.');
        return envelope('api.request', call.now, handler(innerRequest(call), call));
      },
    ],
    [
      `POST ${PREFIX}/search/middleware`,
      'open',
      (call) => {
        if (innerPath(call) !== '/api/content/v1/search')
          throw new Refusal(400, 'INVALID_REQUEST', 'The middleware does not forward this request.');
        const request = innerRequest(call);
        const mayCorrect = call.url.searchParams.get('skipAutoCorrect') !== '1';
        let found = librarySearch(request, call);
        // A correction is tried only after a search without hits, and `skipAutoCorrect=1` prevents
        // it.
        const corrected = mayCorrect && !found.count ? correct(String(request['query'] ?? '')) : '';
        const searched = corrected ? { ...request, query: corrected } : request;
        if (corrected) found = librarySearch(searched, call);
        // `request` repeats what the app sent, while the filter criteria come from the search that
        // was finally made. Without a correction `did_you_mean` is undefined and so absent from
        // the JSON.
        return new Reply(200, {
          status: 200,
          request,
          filterCriteria: filterCriteria(searched, found.facets),
          result: { data: envelope('api.content.search', call.now, found), did_you_mean: corrected || undefined },
        });
      },
    ],
    [
      `POST ${PREFIX}/search/autocomplete`,
      'open',
      (call) => {
        const { query, filters, limit } = call.request;
        const typed = wordsOf(query);
        const among = (board?: unknown) =>
          content.search(
            { filters: { ...filters, board, isACourse: undefined }, fields: ['name'], limit: records.size },
            call,
          ).content;
        // The user's board is a wish, not a filter: courses have none.
        const all = [...among(filters?.board), ...among()];
        // The set keeps the first place of each name, so titles found with the user's board stay
        // ahead of the rest.
        const names = [...new Set(all.map((item) => String(item['name'])))];
        return {
          suggestions: names
            .filter((name) => typed.every((start) => wordsOf(name).some((word) => word.startsWith(start))))
            .slice(0, limit ?? 20),
        };
      },
    ],
    [
      `GET ${PREFIX}/kelmira/userIsAllowed/:id`,
      'open',
      ({ params: { id } }) => {
        const account = accounts.get(id);
        // An unknown user is answered like one outside the programme, with an empty organisation.
        const isAllowed = Boolean(account?.isInProgramme);
        const validationMessage = isAllowed
          ? ''
          : 'Your school does not take part in the programme yet. Please ask your head teacher.';
        return { isAllowed, organisationId: account?.profile['rootOrgId'] ?? '', validationMessage };
      },
    ],
  ];
}

/**
 * Host and query are ignored. An address that can't be parsed gives a path that no route forwards,
 * so it ends in a refusal instead of an exception.
 */
const innerPath = ({ json }: Call): string => (URL.canParse(json['url']) ? new URL(json['url']).pathname : '');
const innerRequest = ({ json }: Call): Json => (json['body'] as Json | undefined)?.['request'] ?? {};

/** The app's search criteria name some filters beside `filters`; a search knows only those inside. */
function criteria({
  filters,
  grade,
  medium,
  board,
  subject,
  mimeType,
  contentTypes,
  audience,
  ...request
}: Json): Json {
  const named = { gradeLevel: grade, medium, board, subject, mimeType, contentType: contentTypes, audience };
  // Missing and empty values are dropped, so they can't overwrite an entry in `filters`. Those
  // that are given do replace an entry of the same name.
  const given = Object.entries(named).filter(([, values]) => (values as string[] | undefined)?.length);
  return { ...request, filters: { ...filters, ...Object.fromEntries(given) } };
}

/** Textbooks before lessons, and among each those in the user's language before the others. */
function byUse(hits: Json[], languageCode: unknown): Json[] {
  // The check comes first because `of` throws on a malformed code. The name is the English one, so
  // `hi` gives Hindi, which is then looked for in `medium`. Without a usable code no medium
  // matches, and only the type of content orders the hits.
  const isCode = typeof languageCode === 'string' && /^[a-z]{2}$/.test(languageCode);
  const language = isCode && new Intl.DisplayNames('en', { type: 'language' }).of(languageCode);
  const rank = ({ identifier }: Json) => {
    const { contentType, medium } = records.get(identifier)!;
    // Gives 0 for a textbook in the user's language, 1 for other textbooks, 2 for other content in
    // the language and 3 for the rest.
    return (contentType === 'TextBook' ? 0 : 2) + ([medium].flat().includes(language) ? 0 : 1);
  };
  // The sort is stable, so hits of equal rank keep the order of the search.
  return hits.toSorted((a, b) => rank(a) - rank(b));
}

/** What the app's filter screen can narrow the search by. */
function filterCriteria({ query, facets, contentTypes, limit, offset, mode }: Json, found: Json[]): Json {
  const facetFilters = found.map(({ name, values }) => ({
    name,
    values: (values as Json[]).map((value) => ({ ...value, apply: false })),
  }));
  return { query, facets, contentTypes, limit, offset, mode, sortCriteria: [], facetFilters };
}

/** The query with each unknown word replaced by the most similar one; "" when that changes nothing. */
function correct(query: string): string {
  const words = wordsOf(query);
  const right = words.map((word) => (vocabulary.includes(word) ? word : nearest(word)));
  // Words are compared rather than the raw query, so spacing alone never counts as a correction.
  return right.join(' ') === words.join(' ') ? '' : right.join(' ');
}

function nearest(word: string): string {
  // Among equally near words the one that comes first in the vocabulary wins.
  const [best, distance] = vocabulary
    .map((each): [string, number] => [each, distanceOf(word, each)])
    .sort((a, b) => a[1] - b[1])[0];
  // Words of up to seven letters may differ by one letter, those of eight to eleven by two. So
  // "watr" can become "water", while "rian" is two changes away from "rain" and stays.
  return distance <= Math.max(1, Math.floor(word.length / 4)) ? best : word;
}

/** How many letters have to be changed, added or left out to turn one word into the other. */
function distanceOf(a: string, b: string): number {
  // `row[k]` holds the distance between the letters of `a` handled so far and the first `k`
  // letters of `b`. At the start nothing of `a` is handled, so that is `k` additions.
  let row = Array.from({ length: b.length + 1 }, (_, i) => i);
  for (let i = 1; i <= a.length; i++) {
    // Turning the first `i` letters into nothing takes `i` removals.
    const next = [i];
    for (let k = 1; k <= b.length; k++)
      next[k] = Math.min(row[k] + 1, next[k - 1] + 1, row[k - 1] + (a[i - 1] === b[k - 1] ? 0 : 1));
    row = next;
  }
  return row[b.length];
}
