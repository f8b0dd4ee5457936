export type Serializer = 'json' | 'urlencoded' | 'utf8' | 'raw';

export interface HttpRequest {
  method: 'GET' | 'POST' | 'PATCH';
  url: string;
  headers?: Record<string, string>;
  /** Joined to the address, which may carry a query already. */
  parameters?: Record<string, string>;
  body?: unknown;
  /** "json" unless given. "raw" takes bytes, also as a text with one character for each byte. */
  serializer?: Serializer;
}

/** Any reply that a server gave, whatever its status. */
export interface HttpReply {
  status: number;
  text: string;
  /** The header by which a busy server says when to come back, where the browser lets it be read. */
  retryAfter?: string;
}
