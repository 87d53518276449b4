import { isIP } from 'node:net'
import { readOperator } from '#shared/operator'

const { env } = process

/** Everything that can be set from outside, each with a value that works as it stands. */
export const settings = {
  port: number('PORT', 8080, 65_535),
  /** "0.0.0.0" lets phones of the same network in. */
  host: env.HOST || 'localhost',
  /** The address under which the app is reached, when a proxy stands in front of the server. */
  publicUrl: address('PUBLIC_URL', 'https://app.example'),
  /** Who may say for whom a request comes: addresses of proxies, "10.0.0.2, 10.1.0.0/16". This machine's own always may. */
  trustedProxies: ['loopback', ...proxies('TRUSTED_PROXIES')],
  /** Origin of an app that does not come from this server: "https://app.example". */
  appOrigin: matching('APP_ORIGIN', /^[a-z][a-z\d+.-]*:\/\/[^/\s]+$/i, 'https://app.example'),
  /** The built app. */
  appDir: env.APP_DIR || 'dist',
  /** Set by `npm run dev`, where Vite serves the app in place of this server. */
  withVite: env.WITH_VITE === '1',
  /** Database, uploads, keys and the demo password. */
  dataDir: env.DATA_DIR || 'data',
  /** Who runs this: OPERATOR_NAME, OPERATOR_EMAIL, OPERATOR_ICP and OPERATOR_PSB, which the app has built in, too. */
  operator: readOperator(env),
  /** What is missing of that for real people; a number of the police comes later. */
  missingOperatorSettings: ['OPERATOR_NAME', 'OPERATOR_EMAIL', 'OPERATOR_ICP'].filter((name) => !env[name]),
  /** A module that sends messages to phones and mailboxes; without one, login codes appear in the console. */
  sender: env.SENDER || '',
  /** What one user may upload, in MB. */
  userSpaceMb: number('USER_SPACE_MB', 5000),
  /** What uploads leave free on the disk, in MB, so that logins, messages and reading go on. */
  spareDiskMb: number('SPARE_DISK_MB', 500),
  /** "0" starts a new database without the demo data and its accounts, for real people. */
  demoData: toggle('DEMO_DATA', true),
  /** Password of every demo account; without it one is made up and kept in the data folder. */
  demoPassword: env.DEMO_PASSWORD || '',
  /**
   * Where map tiles come from: "https://tiles.example/{z}/{x}/{y}.png", drawn like Chinese maps (GCJ-02). Without it the
   * map is a quiet ground with the places that the server knows.
   */
  mapTiles: address('MAP_TILES', 'https://tiles.example/{z}/{x}/{y}.png'),
  /** The service that finds places, "https://maps.example", and the key to it; else the server knows its own. */
  mapService: address('MAP_SERVICE', 'https://maps.example'),
  mapKey: env.MAP_KEY || '',
  /** Approves submitted products and verifications at once, for trying the app alone. Else `npm run admin` decides. */
  autoReview: toggle('AUTO_REVIEW', false),
  /** An order that is not paid after so many hours gives its places back. */
  payWithinHours: number('PAY_WITHIN_HOURS', 24),
}

/** What can't be right ends the program: its harm would show much later, and far from here. */
function refuse(name: string, expected: string): never {
  console.error(`${name}=${env[name]} can't be right: it should be ${expected}.`)
  process.exit(1)
}

function number(name: string, fallback: number, max = Infinity): number {
  const text = env[name] || String(fallback)
  const isValid = /^\d+(\.\d+)?$/.test(text) && Number(text) <= max
  return isValid ? Number(text) : refuse(name, `a number such as ${fallback}`)
}

function toggle(name: string, fallback: boolean): boolean {
  const text = env[name] || String(Number(fallback))
  return /^[01]$/.test(text) ? text === '1' : refuse(name, '0 or 1')
}

/** Without the slash at its end. */
function matching(name: string, pattern: RegExp, example: string): string {
  const text = (env[name] || '').replace(/\/+$/, '')
  return !text || pattern.test(text) ? text : refuse(name, `like ${example}`)
}

function address(name: string, example: string): string {
  return matching(name, /^https?:\/\/[^/\s]+\S*$/, example)
}

function proxies(name: string): string[] {
  const isNetwork = (text: string): boolean => {
    const [, ip, bits = '0'] = /^([^/]+)(?:\/(\d+))?$/.exec(text) ?? []
    return Number(bits) <= { 0: -1, 4: 32, 6: 128 }[isIP(ip ?? '') as 0 | 4 | 6]
  }
  const networks = (env[name] || '').split(/[,\s]+/).filter(Boolean)
  return networks.every(isNetwork) ? networks : refuse(name, 'like 10.0.0.2 or 10.1.0.0/16')
}
