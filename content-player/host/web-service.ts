/*
 * Calls the platform over HTTP where no app hosts the player. `callApi` sends a request and turns
 * failures of several kinds into rejections; `result` and `readContent` each unwrap one more layer
 * of the reply. Addresses and the token are read from the shared config at each call, so the
 * config must be filled before the first call, not before this module loads.
 */
import type { PlayerUser } from '@platform/player/types';
import type { ContentMetadata } from '../core/config';
import { content, globalConfig } from '../core/state';
import type { HostRecord, Transport } from './transport';

type HeaderRecord = Record<string, string>;

/** How long a server may take before the user is told, in milliseconds. */
export const PATIENCE = 30_000;

const api = {
  contentBasePath: '/content/v3/read/',
  languageBasePath: '/language/v3/',
  telemetryBasePath: '/data/v3/telemetry',
  getBaseUrl: () => globalConfig.value.host + globalConfig.value.apislug,
  getAPI: (): string => api.getBaseUrl() + api.contentBasePath,
  getLanguageAPI: (): string => api.getBaseUrl() + api.languageBasePath,
  getTelematyAPI: (): string => api.getBaseUrl() + api.telemetryBasePath,
};

/** The headers with which the launch's user calls the platform. */
export function authorization(): HeaderRecord {
  // Without a token there is no header at all, rather than one that says "Bearer undefined".
  const { authToken } = globalConfig.value.context;
  return authToken ? { Authorization: `Bearer ${authToken}` } : {};
}

/** Answers the parsed reply; rejects on every failure, with the reply's `status` if there was one. */
async function callApi<T>(url: string, method = 'GET', headers: HeaderRecord = {}, body?: unknown): Promise<T> {
  // The content type stands after the caller's headers and so wins over one of the same spelling.
  // A string body is sent as it is, anything else as JSON. The time limit also covers reading the
  // reply.
  const response = await fetch(url, {
    method,
    headers: { ...headers, 'Content-Type': 'application/json' },
    body: body === undefined || typeof body === 'string' ? body : JSON.stringify(body),
    signal: AbortSignal.timeout(PATIENCE),
  });
  const { status } = response;
  // `fetch` itself resolves on a 404 or 500, so the status has to be tested.
  if (!response.ok) throw Object.assign(new Error(`${url} answered ${status}.`), { status });
  const answer = await response.json();
  // A reply with a good status can still carry an error in its body.
  if (answer?.error) throw new Error(`err : ${JSON.stringify(answer.error)}`);
  return answer;
}

const result = async <T>(...call: Parameters<typeof callApi>) => (await callApi<{ result: T }>(...call)).result;

const readContent = async (id: string, query: string, headers?: HeaderRecord) =>
  (await result<{ content: ContentMetadata }>(api.getAPI() + encodeURIComponent(id) + query, 'GET', headers)).content;

/**
 * A relative address: the list is looked up beside the page, and its reply has no `result` around
 * it.
 */
const getAllUserProfile = () => callApi<PlayerUser[]>('assets/user_list/user_list.json');

/**
 * Gives the platform's reply the form of a host's record. It may say `isAvailable` outright, since
 * a content that couldn't be read has rejected before.
 */
async function getContentMetadata(id: string, headers?: HeaderRecord): Promise<HostRecord> {
  const localData = await readContent(id, '', headers);
  return {
    identifier: id,
    localData,
    mimeType: localData.mimeType,
    isAvailable: true,
    path: `stories/${localData.code}`,
  };
}

/** Stands in for the app in a browser, by calling the platform itself. */
export const webService = {
  api,
  callApi,
  getAllUserProfile,
  getContentMetadata,
  getCurrentUser: async () => (await getAllUserProfile())[0],
  setUser: async () => true,
  getMetaData: async () => ({ flavor: 'sandbox', version: '1.0.1' }),
  getContentBody: (id: string, headers?: HeaderRecord) => readContent(id, '?fields=body', headers),
  // The content already in the state is answered without a request.
  getContent: async (id: string): Promise<HostRecord> =>
    id === content.value.identifier ? content.value : getContentMetadata(id, authorization()),
  languageSearch: (body: object) => result(`${api.getLanguageAPI()}search`, 'POST', {}, body),
  sendTelemetry: (events: object, headers?: HeaderRecord) => result(api.getTelematyAPI(), 'POST', headers, events),

  endContent(): void {
    const id = localStorage.getItem('cotentId');
    if (id) webService.showPage(`#/content/end/${id}`);
    else console.warn('ContentId is not defined in URL.');
  },

  showPage(hash: string): void {
    // In a frame, the page's own address is cut at its first "&" or "#": "?webview=true&id=1#x"
    // keeps "?webview=true". Outside a frame it is "/".
    const page = window.parent === window ? '/' : location.href.split(/[&#]/)[0];
    location.replace(page + hash);
  },
};

// Checks the operations against the interface at compile time, while the object keeps its own
// wider type with `languageSearch` and the like.
webService satisfies Partial<Transport>;
