/*
 * Once the app's files are written, hashes those in the output folder and runs a second Vite build
 * that puts their list into the worker as BUILD. The folder comes from configResolved, which Vite
 * calls before writeBundle.
 */
import { build, type Plugin } from 'vite'
import app from '../package.json' with { type: 'json' }
import { builtFileHashes, sha256Base64 } from './builtFiles.ts'
import { publicKey } from './updateKey.mjs'

/** Builds the service worker "app-worker.js", which contains the list of files to precache. */
export function serviceWorkerPlugin(): Plugin {
  let folder: string
  return {
    name: 'service-worker',
    apply: 'build',

    config() {
      // A key set by the caller stays; otherwise publicKey() supplies one.
      process.env.VITE_UPDATE_KEY ??= publicKey()
    },
    configResolved({ build }) {
      folder = build.outDir
    },
    writeBundle: {
      order: 'post',
      sequential: true,
      async handler() {
        const files = builtFileHashes(folder)
        // Equal file hashes give an equal id.
        const id = sha256Base64(JSON.stringify(files)).replace(/\W/g, '').slice(0, 12)
        // Without the config file, this plugin is not loaded again; emptyOutDir keeps the app just
        // built.
        await build({
          configFile: false,
          publicDir: false,
          logLevel: 'warn',
          define: { BUILD: JSON.stringify({ id, versionCode: app.versionCode, files }) },
          build: {
            target: 'es2022',
            outDir: folder,
            emptyOutDir: false,
            lib: {
              entry: 'src/platform/serviceWorker/serviceWorker.ts',
              formats: ['iife'],
              name: 'appWorker',
              fileName: () => 'app-worker.js',
            },
          },
        })
      },
    },
  }
}
