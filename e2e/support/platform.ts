import { fileURLToPath } from 'node:url'
import { expect, type Page } from '@playwright/test'
import vue from '@vitejs/plugin-vue'
import { build, type Rolldown } from 'vite'
import type {} from './platformOnWindow'

/** Builds a script that sets `window.platform`. `updateKey` is the public key for update packages. */
export async function platformScript(updateKey: string): Promise<string> {
  const [{ output }] = (await build({
    configFile: false,
    plugins: [vue()],
    publicDir: false,
    resolve: { alias: { '@': fileURLToPath(new URL('../../src', import.meta.url)) } },
    logLevel: 'error',
    define: {
      'import.meta.env.VITE_UPDATE_KEY': JSON.stringify(updateKey),
      'process.env.NODE_ENV': '"production"',
    },
    build: {
      write: false,
      lib: { entry: 'e2e/support/platformOnWindow.ts', formats: ['iife'], name: 'platformForTests' },
    },
  })) as Rolldown.RolldownOutput[]
  return output[0].code
}

/** Opens the app, waits for its service worker, and runs `script` in the page. */
export async function openApp(page: Page, url: string, script: string): Promise<void> {
  await page.goto(url)
  await waitForServiceWorker(page)
  await page.evaluate(`${script};0`) // the content security policy blocks script tags
}

export async function waitForServiceWorker(page: Page): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller, undefined, { timeout: 120_000 })
}

/** The service worker caches the app in the background, `index.html` last. */
export const waitForPrecache = (page: Page): Promise<void> =>
  expect
    .poll(() => page.evaluate(async () => !!(await caches.match('/index.html'))), { timeout: 120_000 })
    .toBe(true)
