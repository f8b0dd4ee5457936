import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Full path of the browser for the tests: $CHROMIUM, or the first Chromium or Chrome on PATH. */
export function chromium(): string {
  if (process.env['CHROMIUM']) return process.env['CHROMIUM'];
  for (const directory of (process.env['PATH'] ?? '').split(delimiter)) {
    for (const name of ['chromium', 'chromium-browser', 'google-chrome', 'chrome']) {
      const file = join(directory, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // Not this one.
      }
    }
  }
  throw new Error('No Chromium or Chrome on PATH: install one, or name its full path in CHROMIUM.');
}

export const launchOptions = () => ({
  executablePath: chromium(),
  args: [
    '--disable-gpu',
    '--disable-quic',
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
  ],
});
