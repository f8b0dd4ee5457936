import { isRecord } from '../../core/config';
import type { Fields, Report } from '../../telemetry/types';

const MAX_LENGTH = 100_000;

/** What a guest may report, with the fields without which the app and the platform can't read it. */
const EVENTS = {
  START: {},
  INTERACT: { type: 'string', id: 'string' },
  IMPRESSION: { type: 'string', pageid: 'string' },
  RESPONSE: { type: 'string', values: 'object' },
  ERROR: {},
  ASSESS: { item: 'object', pass: 'string', score: 'number', index: 'number', duration: 'number', resvalues: 'object' },
} as const;

type GuestEventId = keyof typeof EVENTS;

/** Takes from an event only what has happened: who plays what, and since when, the player says itself. */
export function readReport(text: unknown): (Report & { eid: GuestEventId }) | undefined {
  if (typeof text !== 'string' || text.length > MAX_LENGTH) return undefined;
  const event = parse(text);
  if (!isRecord(event) || !Object.hasOwn(EVENTS, String(event['eid'])) || !isRecord(event['edata'])) return undefined;
  const eid = event['eid'] as GuestEventId;
  const edata: Fields = event['edata'];
  const isWhole = Object.entries(EVENTS[eid]).every(
    ([name, type]) => edata[name] !== null && typeof edata[name] === type,
  );
  if (!isWhole || (eid === 'ASSESS' && !isQuestion(edata['item']))) return undefined;
  return { eid, edata, ver: event['ver'] === '3.1' ? '3.1' : '3.0' };
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const isQuestion = (item: unknown) =>
  isRecord(item) && typeof item['id'] === 'string' && ['number', 'undefined'].includes(typeof item['maxscore']);
