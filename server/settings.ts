const { env } = process

/** Everything that can be set from outside, each with a value that works as it stands. */
export const settings = {
  port: Number(env.PORT || 8080),
  /** "0.0.0.0" lets phones of the same network in. */
  host: env.HOST || 'localhost',
  /** The address under which the app is reached, when a proxy stands in front of the server. */
  publicUrl: (env.PUBLIC_URL || '').replace(/\/+$/, ''),
  /** Origin of an app that does not come from this server: "https://app.example". */
  appOrigin: env.APP_ORIGIN || '',
  /** The built app. */
  appDir: env.APP_DIR || 'dist',
  /** Set by `npm run dev`, where Vite serves the app in place of this server. */
  withVite: env.WITH_VITE === '1',
  /** Database, uploads and the demo password. */
  dataDir: env.DATA_DIR || 'data',
  /** What one user may upload, in MB. */
  userSpaceMb: Number(env.USER_SPACE_MB || 5000),
  /** What uploads leave free on the disk, in MB, so that logins, messages and reading go on. */
  spareDiskMb: Number(env.SPARE_DISK_MB || 500),
  /** "0" starts a new database without the demo data and its accounts, for real people. */
  demoData: env.DEMO_DATA !== '0',
  /** Password of every demo account; without it one is made up and kept in the data folder. */
  demoPassword: env.DEMO_PASSWORD || '',
  /**
   * Where map tiles come from: "https://tiles.example/{z}/{x}/{y}.png", drawn like Chinese maps (GCJ-02). Without it the
   * map is a quiet ground with the places that the server knows.
   */
  mapTiles: env.MAP_TILES || '',
  /** The service that finds places, "https://maps.example", and the key to it; else the server knows its own. */
  mapService: (env.MAP_SERVICE || '').replace(/\/+$/, ''),
  mapKey: env.MAP_KEY || '',
  /** Approves submitted products and verifications at once, for trying the app alone. Else `npm run admin` decides. */
  autoReview: env.AUTO_REVIEW === '1',
  /** An order that is not paid after so many hours gives its places back. */
  payWithinHours: Number(env.PAY_WITHIN_HOURS || 24),
}
