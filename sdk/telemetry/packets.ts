import { Gunzip, strToU8 } from 'fflate';
import { ProcessedTelemetryEntry } from '../db/schema';
import type { DbStatements, Row } from '../db/types';
import { generateUniqueId } from '../util/unique-id';
import { StringToGzippedString, TelemetryEntriesToStringPreprocessor } from './sync-preprocessors';

/** Bytes. Some hundred times what a full packet takes. */
export const LARGEST_PACKET = 5 * 1024 * 1024;
/** Characters, of up to three bytes each. So a packet fits, however little there is to compress. */
const LARGEST_TEXT = LARGEST_PACKET / 4;
/** Characters. Anybody may have packed what comes from other devices, and what is beyond this is no packet of ours. */
const LARGEST_UNPACKED = 32 * 1024 * 1024;
const GZIP_SIGNATURE = '\x1f\x8b';
/** Bytes. A piece can unpack to a thousand times its size. */
const PIECE = 16 * 1024;

const toText = new TelemetryEntriesToStringPreprocessor();
const compress = new StringToGzippedString();

/** A compressed batch of events that waits for its upload; `data` has one character for each byte. */
export type Packet = { msg_id: string; data: string; event_count: number; priority: number };

/** What a packet says to the platform. */
export interface PacketContent {
  id: string;
  ver: string;
  ts: string;
  events: object[];
  params: { did: string; msgid: string; key: string; requesterId: string };
}

/** Whether a row holds what can be posted. Rows also come from other devices' archives. */
export function isSendable<T extends Row>(row: T): row is T & Packet {
  const { data, event_count: count } = row;
  const hasData = typeof data === 'string' && data.startsWith(GZIP_SIGNATURE) && data.length <= LARGEST_PACKET;
  return hasData && Number.isSafeInteger(count) && Number(count) >= 0;
}

/** One packet, or as many as it takes for each to be small enough. An event that is too large by itself is left out. */
export function packetsOf(content: PacketContent): Packet[] {
  const msgid = generateUniqueId();
  const text = toText.process({ ...content, params: { ...content.params, msgid } });
  if (text.length > LARGEST_TEXT) return inHalves(content);
  return [{ msg_id: msgid, data: compress.process(text), event_count: content.events.length, priority: 1 }];
}

/** Smaller packets with the same events; none for a single event, and for what can't be read. */
export function divide({ data }: Row): Packet[] {
  try {
    return inHalves(JSON.parse(unpack(String(data))));
  } catch {
    return [];
  }
}

function inHalves(content: PacketContent): Packet[] {
  const { events } = content;
  if (events.length < 2) return [];
  const middle = Math.ceil(events.length / 2);
  return [events.slice(0, middle), events.slice(middle)].flatMap((half) => packetsOf({ ...content, events: half }));
}

function unpack(data: string): string {
  const decoder = new TextDecoder();
  let text = '';
  const gunzip = new Gunzip((piece) => {
    text += decoder.decode(piece, { stream: true });
    if (text.length > LARGEST_UNPACKED) throw new Error('It is too large.');
  });
  const bytes = strToU8(data, true);
  for (let at = 0; at < bytes.length; at += PIECE) gunzip.push(bytes.subarray(at, at + PIECE));
  return text;
}

export function insertPackets(db: DbStatements, packets: Packet[]): Promise<void> {
  return db.executeMany(
    `INSERT INTO ${ProcessedTelemetryEntry.TABLE_NAME} (msg_id, data, event_count, priority) VALUES (?, ?, ?, ?)`,
    packets.map(({ msg_id, data, event_count, priority }) => [msg_id, data, event_count, priority]),
  );
}
