import { resolve } from 'node:path';
import angular from '@analogjs/vite-plugin-angular';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { launchOptions } from './tools/setup.mjs';
import { alias, appFiles, packages, unbundled } from './tools/vite-options.mjs';

const browser = () => ({
  enabled: true,
  headless: true,
  screenshotFailures: false,
  viewport: { width: 390, height: 844 },
  provider: playwright({ launchOptions: launchOptions() }),
  instances: [{ browser: 'chromium' as const }],
});

export default defineConfig({
  publicDir: '.gen/public',
  resolve: { alias },
  plugins: [appFiles],
  test: {
    // Tests reach the sample platform at `inject('platformUrl')`.
    globalSetup: ['tests/sample-platform.ts'],
    setupFiles: ['tests/patience.ts'],
    // For what hangs. What is only slow on a busy machine should pass.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 15_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          pool: 'threads',
          isolate: false,
          include: ['{sdk,platform,sample-platform,tests,tools}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
        },
      },
      {
        extends: true,
        optimizeDeps: { exclude: unbundled, include: packages },
        test: { name: 'browser', include: ['{sdk,platform,tests}/**/*.browser.test.ts'], browser: browser() },
      },
      {
        extends: true,
        plugins: [angular({ tsconfig: resolve('tsconfig.test.json') })],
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
          setupFiles: ['tests/angular-setup.ts'],
          browser: browser(),
        },
      },
    ],
  },
});
