/*
 * Connects the drawn pictures to Vite. In development, a middleware draws a picture when its
 * address is requested, and "/dev/pictures" shows them all on one page. A build writes each
 * picture to the output folder under its own name, and adds the licence of the icons.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { Plugin } from 'vite'
import { pictures } from '../../src/static/pictures.ts'
import { contactSheet } from './contactSheet.ts'
import { drawPicture } from './draw.ts'

const types: Record<string, string> = { '.png': 'image/png', '.jpg': 'image/jpeg', '.svg': 'image/svg+xml' }

/** Draws the pictures of `src/static/pictures.ts`: all for a build, on request in development. */
export function picturesPlugin(): Plugin {
  return {
    name: 'pictures',

    configureServer(server) {
      // Added directly in the hook, this runs before Vite's own middlewares.
      server.middlewares.use((request, response, next) => {
        const name = decodeURIComponent((request.url ?? '').split('?')[0])
        if (name === '/dev/pictures') {
          response.setHeader('Content-Type', 'text/html; charset=utf-8')
          response.end(contactSheet(pictures))
          return
        }
        // Other requests go on to Vite.
        if (!Object.hasOwn(pictures, name)) {
          next()
          return
        }
        // `next` as the second argument passes a failed drawing on as an error; otherwise the
        // request would hang.
        drawPicture(name, pictures[name]).then((file) => {
          response.setHeader('Content-Type', types[path.extname(name)])
          response.end(file)
        }, next)
      })
    },

    async generateBundle() {
      const source = await readFile('node_modules/lucide-static/LICENSE', 'utf8')
      this.emitFile({ type: 'asset', fileName: 'static/icon-license.txt', source })
    },

    async writeBundle({ dir }) {
      await Promise.all(
        Object.entries(pictures).map(async ([name, drawing]) => {
          // `join` keeps the output folder although names start with a slash: "dist" and
          // "/static/img/ico_home.png" give "dist/static/img/ico_home.png". `resolve` would drop
          // the folder.
          const target = path.join(dir ?? 'dist', name)
          await mkdir(path.dirname(target), { recursive: true })
          await writeFile(target, await drawPicture(name, drawing))
        }),
      )
    },
  }
}
