import { defineConfig, devices } from '@playwright/test'
import { fixtureURL } from './e2e/fixtureUrl.ts'
import { findBrowser } from './scripts/browser.mjs'

const port = Number(process.env.E2E_PORT ?? 4180)
const baseURL = `http://localhost:${port}`
const fixtures = `e2e/fixtures --config e2e/fixtures.config.ts --outDir ../../.cache/fixtures/${port}`

/**
 * End-to-end tests of the built app with the real server and its demo data. For two runs at once, give each its own
 * E2E_PORT, and its own build in APP_DIR (`vite build --outDir …`).
 */
export default defineConfig({
  testDir: 'e2e',
  testMatch: '**/*.spec.ts',
  outputDir: 'test-results',
  fullyParallel: true,
  forbidOnly: !!process.env.CI,
  retries: process.env.CI ? 1 : 0,
  workers: '75%', // of the cores, since tests also wait for animations and replies
  timeout: 180_000,
  expect: { timeout: 15_000 },
  use: {
    ...devices['Pixel 7'],
    actionTimeout: 20_000, // also for `waitForRequest` etc.: call them right before the action
    baseURL,
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    serviceWorkers: 'block',
    trace: 'on-first-retry', // recording takes 40 % more processor time
    launchOptions: {
      executablePath: await findBrowser(),
      // A fake microphone that beeps, without a permission prompt.
      args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    },
  },
  projects: [
    { name: 'android' },
    // The app and its libraries have special code for this browser. Tests with the tag run in both projects.
    { name: 'iphone', grep: /@iphone/, use: { userAgent: devices['iPhone 14'].userAgent } },
  ],
  webServer: [
    {
      command: 'node --import tsx server/main.ts',
      url: `${baseURL}/open/app/config`,
      env: {
        PORT: String(port),
        APP_DIR: process.env.APP_DIR ?? 'dist',
        DATA_DIR: `.cache/e2e/${port}`,
        DEMO_PASSWORD: 'demo-login-1',
      },
      timeout: 120_000,
    },
    {
      // Small test pages for the platform layer, at `fixtureURL`.
      command: `npx vite build ${fixtures} --logLevel warn --bypass-lock && npx vite preview ${fixtures} --port ${port + 1} --strictPort --bypass-lock`,
      url: fixtureURL,
      timeout: 120_000,
    },
  ],
})
