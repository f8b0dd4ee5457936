import { ProcessedTelemetryEntry } from '../db/schema';
import type { DbStatements, Row } from '../db/types';

/** Bytes. Some hundred times what a full packet takes. */
export const LARGEST_PACKET = 5 * 1024 * 1024;
const GZIP_SIGNATURE = '\x1f\x8b';

/** A compressed batch of events that waits for its upload; `data` has one character for each byte. */
export type Packet = { msg_id: string; data: string; event_count: number; priority: number };

/** Whether a row holds what can be posted. Rows also come from other devices' archives. */
export function isSendable<T extends Row>(row: T): row is T & Packet {
  const { data, event_count: count } = row;
  const hasData = typeof data === 'string' && data.startsWith(GZIP_SIGNATURE) && data.length <= LARGEST_PACKET;
  return hasData && Number.isSafeInteger(count) && Number(count) >= 0;
}

export function insertPackets(db: DbStatements, packets: Packet[]): Promise<void> {
  return db.executeMany(
    `INSERT INTO ${ProcessedTelemetryEntry.TABLE_NAME} (msg_id, data, event_count, priority) VALUES (?, ?, ?, ?)`,
    packets.map(({ msg_id, data, event_count, priority }) => [msg_id, data, event_count, priority]),
  );
}
