// What a fresh clone needs before anything else runs. Uses nothing but Node itself.
import { execFileSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const fail = (text) => {
  console.error(`\n${text}\n`);
  process.exit(1);
};
const run = (command, args, options = {}) => execFileSync(command, args, { stdio: 'inherit', ...options });
const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';

/** True when each package of the lock file is installed in its version. */
function packagesAreInstalled() {
  const installed = 'node_modules/.package-lock.json';
  if (!existsSync(installed)) return false;
  const { packages: there } = JSON.parse(readFileSync(installed, 'utf8'));
  const { packages: wanted } = JSON.parse(readFileSync('package-lock.json', 'utf8'));
  return Object.entries(wanted).every(
    ([path, entry]) =>
      !path || entry.optional || entry.devOptional || entry.link || there[path]?.version === entry.version,
  );
}

export function ensurePackages() {
  if (Number(process.versions.node.split('.')[0]) < 20)
    fail(`Quorvel needs Node.js 20 or newer; this is ${process.version}.`);
  if (packagesAreInstalled()) return;
  console.log('Installing packages …');
  try {
    run(npm, ['ci', '--no-audit', '--no-fund'], { shell: process.platform === 'win32' });
  } catch {
    fail('The packages could not be installed: "npm ci" failed. It needs a connection to the package registry.');
  }
}

function onPath(...names) {
  for (const directory of (process.env.PATH ?? '').split(delimiter)) {
    for (const name of names) {
      const file = join(directory, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // Not this one.
      }
    }
  }
  return undefined;
}
const findChromium = () =>
  process.env.CHROMIUM ?? onPath('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome');

export const launchOptions = () => ({
  executablePath: findChromium(),
  args: [
    '--disable-gpu',
    '--disable-quic',
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
  ],
});

/** Sets CHROMIUM to the full path of a browser for the tests, and installs one when there is none. */
export async function ensureChromium() {
  let browser = findChromium();
  if (!browser && process.getuid?.() === 0 && onPath('apt-get')) {
    console.log('Installing Chromium …');
    try {
      run('apt-get', ['update', '-qq']);
      run('apt-get', ['install', '-y', '-qq', 'chromium'], {
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      });
    } catch {
      // The next way may work.
    }
    browser = findChromium();
  }
  if (!browser) {
    try {
      run(process.execPath, ['node_modules/@playwright/test/cli.js', 'install', 'chromium']);
      browser = (await import('@playwright/test')).chromium.executablePath();
    } catch {
      // Said below.
    }
  }
  if (!browser || !existsSync(browser)) {
    fail('The tests need Chromium or Chrome: install one, or name its full path in the variable CHROMIUM.');
  }
  process.env.CHROMIUM = browser;
}
