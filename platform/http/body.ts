import type { HttpRequest } from './types';

type Body = string | Uint8Array<ArrayBuffer>;

/** The body as its serializer encodes it, and its content type where the serializer alone decides on it. */
export function encodeBody(request: HttpRequest): { body?: Body; contentType?: string } {
  const { method, body, serializer = 'json' } = request;
  if (method === 'GET' || body === undefined || body === null) return {};
  switch (serializer) {
    case 'json':
      return { body: typeof body === 'string' ? body : JSON.stringify(body), contentType: 'application/json' };
    case 'urlencoded':
      return { body: formFields(body), contentType: 'application/x-www-form-urlencoded' };
    case 'utf8':
      return { body: String(body) };
    case 'raw':
      return { body: typeof body === 'string' ? bytesOf(body) : (body as Uint8Array<ArrayBuffer>) };
  }
}

/** Bytes on the wire. */
export const sizeOf = (body: Body = ''): number => new Blob([body]).size;

function formFields(body: unknown): string {
  if (typeof body === 'string') return body;
  const fields = Object.entries(body as Record<string, unknown>).filter(([, value]) => value !== undefined);
  return new URLSearchParams(fields.map(([name, value]) => [name, String(value)])).toString();
}

/** Text that carries bytes has one character for each of them. */
function bytesOf(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(text, (character) => character.charCodeAt(0));
}
