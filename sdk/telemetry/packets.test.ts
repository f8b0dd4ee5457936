import { gunzipSync, strFromU8, strToU8 } from 'fflate';
import { expect, test } from 'vitest';
import { divide, isSendable, type Packet, type PacketContent, packetsOf } from './packets';
import { StringToGzippedString } from './sync-preprocessors';

const contentOf = (events: object[]): PacketContent => ({
  ...{ id: 'drovan.telemetry', ver: '1.0', ts: '2020-03-05T14:07:09Z', events },
  params: { did: 'phone', msgid: 'first', key: '', requesterId: '' },
});
const compress = (text: string) => ({ data: new StringToGzippedString().process(text) });
const read = ({ data }: Packet): PacketContent => JSON.parse(strFromU8(gunzipSync(strToU8(data, true))));

/** Compression gains nothing on it: it finds a repetition only when that is nearer. */
const letters = Array.from({ length: 40_000 }, () => String.fromCharCode(0x900 + Math.random() * 20_000)).join('');
const honest = Array.from({ length: 192 }, (_, mid) => ({ eid: 'ASSESS', mid }));
const flood = Array.from({ length: 5 }, () => ({ eid: 'ERROR', letters: letters.repeat(7) }));
const flooded = contentOf([...honest.slice(0, 100), ...flood, ...honest.slice(100)]);

test.each([
  ['is never made', () => packetsOf(flooded)],
  ['from before is divided', () => divide(compress(JSON.stringify(flooded)))],
])('a packet that is too large %s, and no event is lost', (_, make) => {
  const packets = make();
  const contents = packets.map(read);
  expect(packets.filter((packet) => !isSendable(packet))).toEqual([]);
  expect(packets.map(({ event_count: count }) => count)).toEqual(contents.map(({ events }) => events.length));
  expect(contents.flatMap(({ events }) => events)).toEqual(flooded.events);
  const { params, ...rest } = flooded;
  for (const [i, content] of contents.entries()) {
    expect(content).toEqual({ ...rest, events: content.events, params: { ...params, msgid: packets[i].msg_id } });
  }
  expect(new Set(packets.map(({ msg_id: id }) => id)).size).toBe(packets.length);
});

test('an event that is too large by itself takes no other with it', () => {
  const giant = { eid: 'ERROR', letters: letters.repeat(34) };
  expect(packetsOf(contentOf([...honest, giant])).flatMap((packet) => read(packet).events)).toEqual(honest);
});

test.each([
  ['a single event', compress(JSON.stringify(contentOf([{}])))],
  ['what is no packet', compress('[]')],
  ['what is not compressed', { data: 'plain text' }],
  ['what unpacks without end', compress(`{"events":[1,2]${' '.repeat(40_000_000)}}`)],
])('%s can not be divided', (_, row) => expect(divide(row)).toEqual([]));
