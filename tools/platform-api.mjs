// The platform's API as an installed app calls it, for the build's scripts.
import { createHmac } from 'node:crypto';

const PATIENCE = 60_000;

/** The app writes a path behind it. */
export const isServerAddress = (text) => URL.canParse(text) && !text.endsWith('/');

const encoded = (value) => Buffer.from(JSON.stringify(value)).toString('base64url');

/** A signed token, as the platform's gateway asks for. */
function tokenFor(issuer, secret) {
  const text = `${encoded({ alg: 'HS256', typ: 'JWT' })}.${encoded({ iss: issuer })}`;
  return `Bearer ${text}.${createHmac('sha256', secret).update(text).digest('base64url')}`;
}

/** The parsed answer, or nothing where the server knows no such thing. Any other failure is thrown. */
async function ask(address, options) {
  const reply = await fetch(address, { ...options, signal: AbortSignal.timeout(PATIENCE) }).catch((error) => {
    throw new Error(`${address} gave no answer: ${error.cause?.message || error.message}`);
  });
  // On such a way a question loses its body, here as on the phones.
  if (reply.redirected && options?.method === 'POST')
    throw new Error(`${address} leads on to ${reply.url}. Name that server in the settings`);
  if (reply.status === 404) return undefined;
  if (!reply.ok) throw new Error(`${address} answered with the status ${reply.status}`);
  const text = await reply.text();
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(`${address} answered with something else than JSON: ${text.slice(0, 60).trim()}`);
  }
}

/**
 * Registers as one more installation of the app. Answers of the API are cut down to their `result`.
 * @param {Record<string, string>} values the app's build values
 */
export async function openPlatform(values) {
  if (!isServerAddress(values.BASE_URL))
    throw new Error(`BASE_URL has to be a web address without a closing "/", not ${values.BASE_URL}`);
  const key = `${values.PRODUCER_ID}-platform-data`;
  const headers = {
    Accept: 'application/json',
    'Content-Type': 'application/json',
    'X-App-Id': values.PRODUCER_ID,
    'X-Channel-Id': values.CHANNEL_ID,
    'X-Device-Id': 'platform-data',
    Authorization: tokenFor(values.MOBILE_APP_KEY, values.MOBILE_APP_SECRET),
  };
  const call = async (path, body) => {
    const method = body ? 'POST' : 'GET';
    const answer = await ask(values.BASE_URL + path, { method, headers, body: body && JSON.stringify(body) });
    return answer && { result: answer.result ?? {} };
  };

  const path = `/api/api-manager/v1/consumer/${values.MOBILE_APP_CONSUMER}/credential/register`;
  const id = 'drovan.pelma.device.register';
  const registered = await call(path, { id, ver: '1.0', ts: new Date().toISOString(), request: { key } });
  if (!registered?.result.secret) throw new Error(`${values.BASE_URL + path} registers no app`);
  headers.Authorization = tokenFor(key, registered.result.secret);

  return {
    get: (path) => call(path),
    post: (path, request) => call(path, { request }),
    /** A file that the platform has published somewhere, whole. */
    file: (address) => ask(address),
  };
}
