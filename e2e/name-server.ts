import { createSocket } from 'node:dgram';
import { once } from 'node:events';

const HEADER_SIZE = 12;
const [IPV4, UNKNOWN] = [1, 3];

/** Finds hosts for a web server. What it answers holds for that one request. */
export class NameServer {
  /** By the names of the hosts. Others don't exist. */
  readonly addresses = new Map<string, string>();
  private readonly socket = createSocket('udp4');

  static async start(): Promise<NameServer> {
    const server = new NameServer();
    const { socket } = server;
    socket.on('message', (question, { port, address }) => socket.send(server.answer(question), port, address));
    socket.bind(0, '127.0.0.1');
    await once(socket, 'listening');
    return server;
  }

  get address(): string {
    return `127.0.0.1:${this.socket.address().port}`;
  }

  close(): void {
    this.socket.close();
  }

  private answer(question: Buffer): Buffer {
    const labels: string[] = [];
    let end = HEADER_SIZE;
    for (let size = question[end]!; size; size = question[end]!) {
      labels.push(question.toString('ascii', end + 1, end + 1 + size));
      end += 1 + size;
    }
    const isForIpv4 = question.readUInt16BE(end + 1) === IPV4;
    const found = this.addresses.get(labels.join('.'));
    const records = found && isForIpv4 ? [recordOf(found)] : [];
    const header = Buffer.from(question.subarray(0, HEADER_SIZE));
    header.writeUInt16BE(found ? 0x8180 : 0x8180 + UNKNOWN, 2);
    header.writeUInt16BE(records.length, 6);
    header.fill(0, 8);
    return Buffer.concat([header, question.subarray(HEADER_SIZE, end + 5), ...records]);
  }
}

/** The name that was asked for, its kind and class, no time for which it may be remembered, and four bytes. */
const recordOf = (address: string) =>
  Buffer.from([0xc0, HEADER_SIZE, 0, IPV4, 0, 1, 0, 0, 0, 0, 0, 4, ...address.split('.').map(Number)]);
