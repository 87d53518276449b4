import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const loader = fileURLToPath(new URL('../src/platform/retryableImport.ts', import.meta.url))

/**
 * Lets `retryableImport` fetch what each `import()` needs, in place of Vite's own helper, which tries nothing twice. And lets
 * the start page show its boat before the app's styles have come: a window stays white until those in its head are there.
 */
export function chunkRetry(): Plugin {
  return {
    name: 'chunk-retry',
    apply: 'build',
    enforce: 'pre',

    config: () => ({
      build: {
        modulePreload: {
          polyfill: false,
          resolveDependencies: (file, needed, { hostType }) =>
            hostType === 'js' && !needed.length ? [file] : needed,
        },
      },
    }),

    transformIndexHtml: {
      order: 'post',
      handler(html) {
        const [styles = ''] = /\n *<link rel="stylesheet".*/.exec(html) ?? []
        return html.replace(styles, '').replace(/\n *<div id="app">/, `${styles}$&`)
      },
    },

    load(id) {
      if (id === '\0vite/preload-helper.js')
        return `export { retryableImport as __vitePreload } from ${JSON.stringify(loader)}`
    },
  }
}
