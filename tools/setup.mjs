// What a fresh clone needs before anything else runs. Uses nothing but Node itself.
import { execFileSync } from 'node:child_process';
import { accessSync, constants, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';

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

/** Understands the ranges of our package.json: "^20.19 || >=24". */
function runsOnThisNode(range) {
  const [major, minor] = process.versions.node.split('.').map(Number);
  return range.split(' || ').some((part) => {
    const [first, least = 0] = part.match(/\d+/g).map(Number);
    return major === first ? minor >= least : part.startsWith('>=') && major > first;
  });
}

export function ensurePackages() {
  const { engines } = JSON.parse(readFileSync('package.json', 'utf8'));
  if (!runsOnThisNode(engines.node)) fail(`Quorvel needs Node.js ${engines.node}; this is ${process.version}.`);
  if (packagesAreInstalled()) return;
  console.log('Installing packages …');
  try {
    // npm's warnings are for who chooses packages. Whether Node can run them is checked by tests/packages.test.ts.
    run(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { shell: process.platform === 'win32' });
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
// The shell without windows comes first: a page costs it a fifth of the processor's time.
const findChromium = () =>
  process.env.CHROMIUM ??
  onPath('chromium-headless-shell') ??
  onPath('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome');

export const launchOptions = () => ({
  executablePath: findChromium(),
  args: [
    '--disable-gpu',
    '--disable-quic',
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    // A frame with a process of its own hears no tap beyond the window, however large the page is said to be.
    '--window-size=1600,1200',
  ],
});

function runs(program, ...args) {
  try {
    run(program, args, { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
}
/** Some systems have a program of that name that only says how to get the browser. */
const starts = (browser) => runs(browser, '--version');

function installBySystem() {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) return undefined;
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['update', '-qq']);
  const install = (name) => run('apt-get', ['install', '-y', '-qq', name], { env });
  try {
    install('chromium-headless-shell');
  } catch {
    install('chromium');
  }
  return findChromium();
}

async function installByPlaywright() {
  run(process.execPath, ['node_modules/@playwright/test/cli.js', 'install', 'chromium']);
  return (await import('@playwright/test')).chromium.executablePath();
}

/** Sets CHROMIUM to the full path of a browser for the tests, and installs one when there is none. */
export async function ensureChromium() {
  const found = findChromium();
  if (found && starts(found)) return void (process.env.CHROMIUM = found);
  if (process.env.CHROMIUM) fail(`The variable CHROMIUM names ${found}, which is no browser that starts.`);
  console.log('Installing Chromium …');
  for (const install of [installBySystem, installByPlaywright]) {
    try {
      const installed = await install();
      if (installed && starts(installed)) return void (process.env.CHROMIUM = installed);
    } catch {
      // The next way may work; if none does, that is said below.
    }
  }
  fail(
    'The tests need Chromium or Chrome, and it could not be installed. Is there a connection?\n' +
      'You can also install it yourself, or name its full path in the variable CHROMIUM.',
  );
}

/** Debian's packages, unpacked here: installed, they would start a server on this machine. */
const NGINX = resolve('node_modules/.cache/nginx');
const NGINX_PACKAGES = ['nginx', 'nginx-common', 'libnginx-mod-http-brotli-static'];

/** The unpacked nginx, when it is there and runs. */
export function findNginx() {
  const program = `${NGINX}/usr/sbin/nginx`;
  const found = { program, modules: `${NGINX}/usr/lib/nginx/modules`, types: `${NGINX}/etc/nginx/mime.types` };
  return existsSync(program) && runs(program, '-v') && runs('openssl', 'version') ? found : undefined;
}

/** Fetches the web server behind which one road walks through the app. It's the only one that does without. */
export function ensureNginx() {
  if (findNginx()) return;
  const fetchPackages = () => run('apt-get', ['download', '-qq', ...NGINX_PACKAGES], { cwd: NGINX, stdio: 'ignore' });
  mkdirSync(NGINX, { recursive: true });
  try {
    try {
      fetchPackages();
    } catch {
      run('apt-get', ['update', '-qq'], { stdio: 'ignore' });
      fetchPackages();
    }
    const packages = readdirSync(NGINX).filter((name) => name.endsWith('.deb'));
    for (const name of packages) run('dpkg-deb', ['-x', name, '.'], { cwd: NGINX });
  } catch {
    // Said below.
  }
  if (!findNginx())
    console.log("The road behind nginx is left out: it needs openssl, and nginx from Debian's packages.");
}
