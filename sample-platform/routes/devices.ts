/*
 * Keeps what installations report, in memory: their declared locations and their latest telemetry
 * packets. Registration stores a location that the profile route reads back, and the telemetry
 * route hands packets to the store, which drops repeated events before it keeps them.
 */
import { envelope, Refusal, Reply, type Json, type Route } from '../http';

/** Older ones are forgotten. */
const KEPT_PACKETS = 1000;

export interface TelemetryPacket {
  device: string;
  received: string;
  events: Json[];
}

/** What the platform knows of installations: where they are, and the telemetry that they sent. */
export class Devices {
  readonly locations = new Map<string, Json>();
  private packets: TelemetryPacket[] = [];

  /** An event whose `mid` has come before is dropped: a device that missed the answer sends its packet again. */
  add(packet: TelemetryPacket): void {
    // Only packets still kept are compared, and only those of the same device.
    const known = new Set(this.packetsOf(packet.device).flatMap(({ events }) => events.map((event) => event?.['mid'])));
    // `known.add` returns the set, which counts as true, so the filter remembers each `mid` while
    // it lets it through. A repeat within one packet is dropped too: of a, a and an event without
    // `mid`, the first and the last remain.
    const events = packet.events.filter(
      (event) => !event?.['mid'] || (!known.has(event['mid']) && known.add(event['mid'])),
    );
    // The limit is shared by all devices, and a packet left without events still takes a place.
    this.packets = [...this.packets, { ...packet, events }].slice(-KEPT_PACKETS);
  }

  packetsOf(device: string): TelemetryPacket[] {
    return this.packets.filter((packet) => packet.device === device);
  }

  /**
   * Removes the telemetry only; the location stays.
   */
  forget(device: string): void {
    this.packets = this.packets.filter((packet) => packet.device !== device);
  }
}

export const deviceRoutes = (devices: Devices): Route[] => [
  [
    'POST /api/v3/device/register/:did',
    'api',
    ({ params: { did }, request }) => {
      const location = request['userDeclaredLocation'] as Json | undefined;
      if (location) devices.locations.set(did, location);
      return { message: 'Device registered successfully', actions: [] };
    },
  ],
  [
    'GET /api/v3/device/profile/:did',
    'api',
    ({ params: { did } }) => ({
      userDeclaredLocation: devices.locations.get(did),
      ipLocation: { state: 'Vasantpur', district: 'Amrapur' },
    }),
  ],
  [
    'POST /api/data/v1/telemetry',
    'api',
    ({ json, device, now }) => {
      const events = json['events'] as Json[] | undefined;
      if (!Array.isArray(events)) throw new Refusal(400, 'INVALID_DATA_ERROR', 'The packet holds no events.');
      // The device named in the packet goes before the one of the call.
      devices.add({
        device: (json['params'] as Json | undefined)?.['did'] ?? device,
        received: new Date(now).toISOString(),
        events,
      });
      return new Reply(200, { ...envelope('api.telemetry', now, {}), ets: now });
    },
  ],
  [
    'POST /api/data/v1/client/logs',
    'api',
    ({ request }) => {
      if (!Array.isArray(request['logs'])) throw new Refusal(400, 'INVALID_REQUEST', 'The request holds no logs.');
      return {};
    },
  ],
];
