import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { serviceWorkerPlugin } from './scripts/serviceWorker.ts'
import { contentSecurityPolicy } from './scripts/contentSecurityPolicy.ts'
import { chunkRetry } from './scripts/chunkRetry.ts'
import { inlineIcons } from './scripts/pictures/inlineIcons.ts'
import { picturesPlugin } from './scripts/pictures/plugin.ts'

/** `52rpx` in a style is 52/750 of the app column's width, whatever the window measures. */
const designUnit = {
  postcssPlugin: 'design-unit',
  Declaration(declaration: { value: string }) {
    if (declaration.value.includes('rpx'))
      declaration.value = declaration.value.replace(/(-?\d*\.?\d+)rpx\b/g, 'calc(var(--rpx) * $1)')
  },
}

/**
 * How modules share files; `src/routes.ts` says when each is loaded. Left alone, the build makes a file for each
 * set of pages that share something, and every further page breaks them up into more and smaller ones. So the
 * small pieces of many pages lie in one file, which comes with the first of these pages. Small files are not merged
 * any further: two of them could then need each other, and one would run before what it is made of is there.
 */
const chunkGroups = [
  { name: 'app', tags: ['$initial' as const], priority: 2 },
  { name: 'common', minShareCount: 6, maxModuleSize: 12_000, priority: 1 },
  { name: 'shared', minShareCount: 2, entriesAware: true },
]

/**
 * Tells the browser to prepare all functions of the first script while it arrives, beside the main thread. Most
 * of them run at the start, and would otherwise be read a second time there.
 */
const eagerStart: Plugin = {
  name: 'eager-start',
  generateBundle: {
    order: 'post', // the mark counts only at the very beginning
    handler(_options, files) {
      for (const file of Object.values(files))
        if (file.type === 'chunk' && file.isEntry) file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
    },
  },
}

/** In development the pages come from Vite and everything else from the local server. */
const localServer = { target: `http://localhost:${process.env.PORT || 8080}`, ws: true }
const serverPaths = [
  '/open/',
  '/info/',
  '/video/',
  '/group/',
  '/visa/',
  '/user/',
  '/files/',
  '/upload',
  '/updates/',
  '/ws/',
]

export default defineConfig({
  envDir: false, // whoever starts the build has read the file ".env"
  envPrefix: ['VITE_', 'OPERATOR_'],
  plugins: [
    vue({ template: { transformAssetUrls: false } }),
    picturesPlugin(),
    inlineIcons(),
    eagerStart,
    chunkRetry(),
    contentSecurityPolicy(),
    serviceWorkerPlugin(),
  ],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  css: { postcss: { plugins: [designUnit] } },
  server: { proxy: Object.fromEntries(serverPaths.map((path) => [path, localServer])) },
  build: {
    target: 'es2022',
    manifest: true,
    rolldownOptions: { output: { codeSplitting: { groups: chunkGroups } } },
  },
  test: {
    // A busy machine needs its time.
    testTimeout: 120_000,
    expect: { poll: { timeout: 15_000 } },
    // Expected failures are logged, too: what a passing test says is nobody's concern.
    silent: 'passed-only',
    setupFiles: ['src/testing/patience.ts'],
    projects: [
      {
        extends: true,
        test: {
          name: 'app',
          include: ['src/**/*.test.ts', 'shared/**/*.test.ts', 'e2e/**/*.test.ts'],
          environment: 'happy-dom',
          // Newer versions of Node have a localStorage of their own, which hides the one of the environment.
          execArgv: process.allowedNodeEnvironmentFlags.has('--webstorage') ? ['--no-webstorage'] : [],
          setupFiles: ['src/testing/unmount.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'server',
          include: ['server/**/*.test.ts', 'scripts/**/*.test.ts'],
          environment: 'node',
        },
      },
    ],
  },
})
