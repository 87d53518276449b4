import { fileURLToPath } from 'node:url'
import { expect, type Page } from '@playwright/test'
import vue from '@vitejs/plugin-vue'
import { build, type Rolldown } from 'vite'
import type {} from './platformOnWindow'

/** A script that sets `window.platform`; its app trusts update packages of `updateKey`. */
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

/** Opens the app and waits until its worker serves it. */
export async function openApp(page: Page, url: string, script: string): Promise<void> {
  await page.goto(url)
  await waitForServiceWorker(page)
  await page.evaluate(`${script};0`) // a script tag of somebody else's would not run in the app
}

/** Waits until the app's worker answers for this page. */
export async function waitForServiceWorker(page: Page): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller, undefined, { timeout: 120_000 })
}

/** The worker loads the app in the background; its start page comes last. */
export const waitForPrecache = (page: Page): Promise<void> =>
  expect
    .poll(() => page.evaluate(async () => !!(await caches.match('/index.html'))), { timeout: 120_000 })
    .toBe(true)
