// A poor connection in front of a server. The browser's own throttling leaves out workers and the service worker.
import { connect, createServer } from 'node:net';

const PACKET = 1400;

/**
 * All connections share the line's speed, packet by packet; opening one costs a round trip. `speed` holds `bytesPerSecond` and
 * `roundTrip`, in ms; both may change meanwhile.
 */
export async function slowLine(serverUrl, speed) {
  /** What waits for the line, by the browser's socket. A null ends the connection. */
  const queues = new Map();
  const passed = [];

  const proxy = createServer((browser) => {
    const server = connect(Number(new URL(serverUrl).port), '127.0.0.1');
    const opened = performance.now() + speed.roundTrip;
    const queue = [];
    queues.set(browser, queue);
    let sent = Promise.resolve();
    browser.setNoDelay().on('data', (request) => {
      const arrives = Math.max(opened, performance.now()) + speed.roundTrip;
      sent = sent
        .then(() => new Promise((resolve) => setTimeout(resolve, arrives - performance.now())))
        .then(() => server.write(request));
    });
    server.on('data', (bytes) => {
      for (let at = 0; at < bytes.length; at += PACKET) queue.push(bytes.subarray(at, at + PACKET));
    });
    server.on('close', () => queue.push(null));
    browser.on('close', () => {
      queues.delete(browser);
      server.destroy();
    });
    for (const socket of [browser, server]) socket.on('error', () => undefined);
  });

  let freeAt = 0;
  const clock = setInterval(() => {
    const now = performance.now();
    while (freeAt <= now) {
      const [browser, queue] = [...queues].find(([, packets]) => packets.length) ?? [];
      if (!browser) return void (freeAt = now);
      // To the end of the row.
      queues.delete(browser);
      queues.set(browser, queue);
      const packet = queue.shift();
      if (packet) browser.write(packet);
      else browser.end();
      passed.push({ time: Date.now(), bytes: packet?.length ?? 0 });
      freeAt += (1000 * (packet?.length ?? 0)) / speed.bytesPerSecond;
    }
  }, 5);

  await new Promise((listening) => proxy.listen(0, '127.0.0.1', listening));
  return {
    url: `http://127.0.0.1:${proxy.address().port}`,
    /** The bytes that have reached the browser by this time, headers included. */
    deliveredBy: (end) => passed.reduce((sum, { time, bytes }) => (time <= end ? sum + bytes : sum), 0),
    close() {
      clearInterval(clock);
      for (const browser of queues.keys()) browser.destroy();
      proxy.close();
    },
  };
}
