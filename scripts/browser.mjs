// Uses only Node's own modules, since packages may not be installed yet.
import { execFileSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { exitWithError, runTool } from './processes.mjs'

function findOnPath(names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter))
    for (const name of names) {
      const path = join(folder, name)
      try {
        accessSync(path, constants.X_OK)
        return path
      } catch {
        // not in this folder
      }
    }
}

/** The headless shell comes first: it takes a fifth less processor time. */
const BROWSERS = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
]

/** Path of an installed Chromium, or undefined. */
export async function findBrowser() {
  const { chromium } = await import('@playwright/test')
  const playwrightBrowser = chromium.executablePath()
  return (
    process.env.CHROMIUM ||
    findOnPath(BROWSERS) ||
    (existsSync(playwrightBrowser) ? playwrightBrowser : undefined)
  )
}

/** Returns the Chromium for the browser tests, and installs one if there is none. */
export async function ensureBrowser() {
  const found = await findBrowser()
  if (found) return found

  console.log('Installing Chromium …')
  if (process.getuid?.() === 0 && findOnPath(['apt-get'])) {
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }
    try {
      execFileSync('apt-get', ['update', '-qq'], options)
      execFileSync('apt-get', ['install', '-y', '-qq', BROWSERS[0], 'fonts-noto-cjk'], options)
    } catch {
      // `exitWithError` below says what to do
    }
  } else {
    await runTool('playwright', ['install', 'chromium'])
  }
  return (
    (await findBrowser()) ??
    exitWithError('No Chromium was found and none could be installed: install it, or name it in CHROMIUM.')
  )
}
