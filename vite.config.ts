import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { serviceWorkerPlugin } from './scripts/serviceWorker.ts'
import { contentSecurityPolicy } from './scripts/contentSecurityPolicy.ts'
import { chunkRetry } from './scripts/chunkRetry.ts'
import { inlineIcons } from './scripts/pictures/inlineIcons.ts'
import { picturesPlugin } from './scripts/pictures/plugin.ts'

/** PostCSS plugin for the unit `rpx`: `750rpx` is the width of the app's column, not of the window. */
const designUnit = {
  postcssPlugin: 'design-unit',
  Declaration(declaration: { value: string }) {
    if (declaration.value.includes('rpx'))
      declaration.value = declaration.value.replace(/(-?\d*\.?\d+)rpx\b/g, 'calc(var(--rpx) * $1)')
  },
}

/** Area of a page, or of a module that its pages share: "post" for `src/pages/post/form/FormPage.vue`. */
const areaOf = (module: string): string | undefined => /\/src\/pages\/(\w+)\//.exec(module)?.[1]

/**
 * Code splitting; `src/routes.ts` says when each chunk is loaded. By default, the build makes a chunk for each set of
 * pages that share a module, so every new page leads to more and smaller chunks. Here, small modules of many pages go
 * into one chunk, loaded with the first of these pages; those that only pages of one area share, such as the forms in
 * `src/pages/post`, go into the chunk of that area. Small chunks aren't merged further: two could then import each
 * other, and one would run before its imports.
 */
const chunkGroups = [
  { name: 'app', tags: ['$initial' as const], priority: 3 },
  {
    name: 'common',
    test: (module: string) => !areaOf(module),
    minShareCount: 6,
    maxModuleSize: 12_000,
    priority: 2,
  },
  {
    name: (module: string) => (areaOf(module) ? `area-${areaOf(module)}` : null),
    minShareCount: 4,
    maxModuleSize: 12_000,
    priority: 1,
  },
  { name: 'shared', minShareCount: 2, entriesAware: true },
]

/**
 * Lets the browser compile all functions of the first script while it loads, off the main thread. Most of them run
 * at the start, and would otherwise be parsed a second time.
 */
const eagerStart: Plugin = {
  name: 'eager-start',
  generateBundle: {
    order: 'post', // the comment must be at the very beginning
    handler(_options, files) {
      for (const file of Object.values(files))
        if (file.type === 'chunk' && file.isEntry) file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
    },
  },
}

/** In development, Vite serves the app and forwards `serverPaths` to the local server. */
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
  envDir: false, // `scripts/settings.mjs` has read the file ".env"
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
    license: { fileName: 'licenses.txt' }, // the bundled packages ask for it
    rolldownOptions: {
      output: { codeSplitting: { groups: chunkGroups } },
      // Puts constants, such as the paths of pictures, into the chunks that use them, not all into the first script.
      optimization: { inlineConst: { mode: 'all' } },
    },
  },
  test: {
    // Long timeouts for busy machines.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 15_000 } },
    // Shows the logs of failed tests only: passing ones also log errors that they expect.
    silent: 'passed-only',
    setupFiles: ['src/testing/waitTimeouts.ts'],
    projects: [
      {
        extends: true,
        test: {
          name: 'app',
          include: ['src/**/*.test.ts', 'shared/**/*.test.ts', 'e2e/**/*.test.ts'],
          environment: 'happy-dom',
          // Newer versions of Node have their own localStorage, which hides that of the test environment.
          execArgv: process.allowedNodeEnvironmentFlags.has('--webstorage') ? ['--no-webstorage'] : [],
          setupFiles: ['src/testing/unmount.ts'],
          clearMocks: true, // before each test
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
