import { defineConfig } from '@playwright/test';
import { launchOptions } from './tools/setup.mjs';

const port = Number(process.env['PORT'] ?? 4301);

export default defineConfig({
  testDir: 'e2e',
  testMatch: '*.test.ts',
  outputDir: '.out/e2e',
  workers: 4,
  use: {
    baseURL: `http://127.0.0.1:${port}`,
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    isMobile: true,
    hasTouch: true,
    launchOptions: launchOptions(),
  },
  webServer: { command: `node tools/serve.mjs --port ${port} --test-controls`, port, reuseExistingServer: !process.env['CI'] },
});
