import { defineConfig } from '@playwright/test';
import './tests/time-zone';
import { launchOptions } from './tools/setup.mjs';

/** `PORT=4300 npm run e2e` walks through the app that runs there. Without it one is started, and says at which address. */
const { PORT, APP_URL = `http://127.0.0.1:${PORT}` } = process.env;

export default defineConfig({
  testDir: 'e2e',
  testMatch: '*.test.ts',
  outputDir: '.out/e2e',
  fullyParallel: true,
  workers: 4,
  // Several browsers share a processor: a road that is slow there isn't broken.
  timeout: 240_000,
  globalTimeout: 45 * 60_000,
  expect: { timeout: 30_000 },
  use: {
    baseURL: APP_URL,
    actionTimeout: 60_000,
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    isMobile: true,
    hasTouch: true,
    launchOptions: launchOptions(),
  },
  webServer: PORT
    ? undefined
    : {
        command: 'node tools/serve.mjs --port 0 --test-controls',
        wait: { stdout: /runs at (?<app_url>\S+)/ },
        timeout: 120_000,
      },
});
