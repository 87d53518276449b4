import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const loader = fileURLToPath(new URL('../src/platform/retryableImport.ts', import.meta.url))

/**
 * Replaces Vite's preload helper with `retryableImport`, so that an `import()` can succeed after it has failed. Also
 * moves the app's stylesheet from the head to the body, so that the splash screen shows at once: a page stays white
 * until the styles in its head are loaded.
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
