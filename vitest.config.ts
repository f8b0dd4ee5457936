import { availableParallelism, loadavg } from 'node:os';
import { resolve } from 'node:path';
import angular from '@analogjs/vite-plugin-angular';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import './tests/time-zone';
import { launchOptions } from './tools/setup.mjs';
import { alias, allow, appFiles, packages, playerFiles, unbundled } from './tools/vite-options.mjs';

/** For the whole suite, in which many browsers share the processor. */
const LONG_PATIENCE = 40_000;
/** Who runs a few files by name wants to know soon. A busy machine gets more time. */
const named = process.argv.filter((argument) => /\.test\.ts(:\d+)?$/.test(argument)).length;
const shortPatience = 5000 * Math.max(1, loadavg()[0] / availableParallelism());
/** How long a test waits for what should come, in milliseconds. */
const patience = named > 0 && named <= 4 ? Math.min(shortPatience, LONG_PATIENCE) : LONG_PATIENCE;
/** For what hangs. */
const timeout = Math.max(30_000, 3 * patience);
/** Of the tests that throw dice. */
const { SEED = '4', STEPS = '20' } = process.env;

const browser = () => ({
  enabled: true,
  headless: true,
  screenshotFailures: false,
  viewport: { width: 390, height: 844 },
  provider: playwright({ launchOptions: launchOptions(), actionTimeout: patience }),
  instances: [{ browser: 'chromium' as const }],
});

export default defineConfig({
  publicDir: '.gen/public',
  // Not beside the packages, which working copies may share. Runs side by side in one folder each need their own.
  cacheDir: process.env['VITE_CACHE'] ?? '.gen/vite',
  resolve: { alias },
  server: { fs: { allow } },
  plugins: [appFiles, playerFiles],
  test: {
    // Tests reach the sample platform at `inject('platformUrl')`.
    globalSetup: ['tests/sample-platform.ts'],
    setupFiles: ['tests/patience.ts'],
    // Each page of a browser loads the whole app: more of them only wait for each other.
    maxWorkers: 4,
    provide: { patience, day: { seed: Number(SEED), steps: Number(STEPS) } },
    testTimeout: timeout,
    hookTimeout: timeout,
    browser: { connectTimeout: 180_000 },
    // On a phone, what still waits ends with the app. In a test it goes on after that, and finds Angular's injector gone.
    onUnhandledError: ({ message }) => !message.startsWith('NG0205:'),
    expect: { poll: { timeout: patience } },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          pool: 'threads',
          isolate: false,
          include: ['{sdk,platform,content-player,sample-platform,tests,tools,deploy}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
        },
      },
      {
        extends: true,
        optimizeDeps: { exclude: unbundled, include: packages },
        test: {
          name: 'browser',
          setupFiles: ['tests/windows.ts', 'tests/browser-setup.ts'],
          include: ['{sdk,platform,content-player,tests}/**/*.browser.test.ts'],
          browser: browser(),
        },
      },
      {
        extends: true,
        // File by file, so that one test starts at once, whatever else is unfinished. Types are checked apart.
        plugins: [angular({ tsconfig: resolve('tsconfig.test.json'), fastCompile: true })],
        // Pre-bundled, or every test page loads some thousand small modules.
        optimizeDeps: {
          exclude: unbundled,
          include: [
            '@angular/compiler',
            '@angular/core',
            '@angular/core/rxjs-interop',
            '@angular/core/testing',
            '@angular/common',
            '@angular/common/http',
            '@angular/common/http/testing',
            '@angular/common/testing',
            '@angular/forms',
            '@angular/router',
            '@angular/platform-browser',
            '@angular/platform-browser/testing',
            '@ionic/angular/*',
            '@ngx-translate/core',
            'axe-core',
            'ionicons',
            'ionicons/icons',
            'tslib',
            ...packages,
          ],
        },
        test: {
          name: 'angular',
          isolate: false,
          include: ['{src,widgets}/**/*.test.ts'],
          setupFiles: ['tests/windows.ts', 'tests/angular-setup.ts'],
          browser: browser(),
        },
      },
    ],
  },
});
