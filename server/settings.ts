import { isIP } from 'node:net'
import { readOperator } from '#shared/operator'
import { findMisspellings } from './misspellings'

/** Names of all settings, collected while they are read below. */
const names = new Set<string>()
const env = new Proxy(process.env, {
  get(variables, name: string) {
    names.add(name)
    return variables[name]
  },
})

/** Settings from environment variables, all with a working default. */
export const settings = {
  port: number('PORT', 8080, 65_535),
  /** "0.0.0.0" allows connections from phones in the same network. */
  host: env.HOST || 'localhost',
  /** Public URL of the app, if the server runs behind a proxy. */
  publicUrl: address('PUBLIC_URL', 'https://app.example'),
  /** Proxies that may report the client's IP address: "10.0.0.2, 10.1.0.0/16". Those on this machine always may. */
  trustedProxies: ['loopback', ...proxies('TRUSTED_PROXIES')],
  /** CORS: origin of an app that another server delivers, such as "https://app.example". */
  appOrigin: matching('APP_ORIGIN', /^[a-z][a-z\d+.-]*:\/\/[^/\s]+$/i, 'https://app.example'),
  appDir: env.APP_DIR || 'dist',
  /** Set by `npm run dev`: Vite serves the app instead of this server. */
  withVite: env.WITH_VITE === '1',
  /** Folder of the database, uploads, keys and demo password. */
  dataDir: env.DATA_DIR || 'data',
  /** The service's operator, from OPERATOR_NAME, _EMAIL, _ICP and _PSB. The build puts them into the app, too. */
  operator: readOperator(env),
  /** Missing settings that a public site requires. OPERATOR_PSB isn't one, since that filing follows later. */
  missingOperatorSettings: ['OPERATOR_NAME', 'OPERATOR_EMAIL', 'OPERATOR_ICP'].filter((name) => !env[name]),
  /** Module that sends text messages and e-mails. By default, login codes are printed to the console. */
  sender: env.SENDER || '',
  /** Storage quota per user, in MB. */
  userSpaceMb: number('USER_SPACE_MB', 5000),
  /** Disk space that uploads leave free, in MB, so that logins, messages and reading keep working. */
  spareDiskMb: number('SPARE_DISK_MB', 500),
  /**
   * Disk space for smaller copies of pictures, in MB. Those that weren't requested for longest are deleted, and made
   * again when needed.
   */
  pictureCacheMb: number('PICTURE_CACHE_MB', 2000),
  /** "0" creates a new database without demo data and demo accounts. */
  demoData: toggle('DEMO_DATA', true),
  /** Password of all demo accounts. By default, a random one is stored in the data folder. */
  demoPassword: env.DEMO_PASSWORD || '',
  /**
   * URL template of map tiles in GCJ-02, the coordinate system of Chinese maps:
   * "https://tiles.example/{z}/{x}/{y}.png". By default, the server draws plain tiles with the places it knows.
   */
  mapTiles: address('MAP_TILES', 'https://tiles.example/{z}/{x}/{y}.png'),
  /** Service for place search and its key. By default, the server searches the places it knows. */
  mapService: address('MAP_SERVICE', 'https://maps.example'),
  mapKey: env.MAP_KEY || '',
  /**
   * Approves submitted products and verifications at once, for trials. Otherwise the operator decides with
   * `npm run admin`.
   */
  autoReview: toggle('AUTO_REVIEW', false),
  /** Hours until an unpaid order expires and releases its places. */
  payWithinHours: number('PAY_WITHIN_HOURS', 24),
}

/** Other variables belong to the operator's own module. */
export const misspelledSettings = findMisspellings(process.env, names)

/** Exits the process: an invalid setting would otherwise cause trouble much later. */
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
