import type { Plugin } from 'vite'
import { sha256Base64 } from './builtFiles.ts'

/** Default address of the test server that developers use in `pages/dev/rg.vue`. */
const REGRESSION_URL = 'http://localhost:4790'

/** Origins of all addresses in the build's settings, such as those of the API and of media. */
function builtInOrigins(): string[] {
  const addresses = Object.entries(process.env)
    .filter(([name, value]) => name.startsWith('VITE_') && /^https?:\/\//.test(value ?? ''))
    .map(([, value]) => new URL(value!).origin)
  return [...new Set(addresses)]
}

/**
 * Content Security Policy: blocks injected scripts (XSS). A meta tag of the page, so that it also applies offline and
 * in update packages.
 */
export function contentSecurityPolicy(): Plugin {
  return {
    name: 'content-security-policy',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        const origins = builtInOrigins().map((origin) => ` ${origin}`)
        const sockets = origins.map((origin) => origin.replace('http', 'ws'))
        const hashes = (inline: RegExp) =>
          [...html.matchAll(inline)].map(([, text]) => ` 'sha256-${sha256Base64(text!)}'`).join('')
        const policy = {
          'default-src': "'self'",
          'script-src': `'self' 'wasm-unsafe-eval'${hashes(/<script>(.*?)<\/script>/gs)}`,
          'style-src': `'self'${hashes(/<style[^>]*>(.*?)<\/style>/gs)}`,
          'img-src': `'self' data: blob:${origins.join('')}`,
          'media-src': `'self' blob:${origins.join('')}`,
          'connect-src': `'self' blob: ${REGRESSION_URL}${origins.join('')}${sockets.join('')}`,
          'frame-src': "https: 'self'",
          'object-src': "'none'",
          'base-uri': "'none'",
          'form-action': "'self'",
        }
        const content = Object.entries(policy).map((rule) => rule.join(' '))
        return html.replace(
          /<meta charset[^>]*>/,
          `$&\n    <meta http-equiv="Content-Security-Policy" content="${content.join('; ')}" />`,
        )
      },
    },
  }
}
