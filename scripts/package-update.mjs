// `npm run package-update -- "What is new; one more thing" [--force]`: publishes the current app as an update for
// installed apps. Raise "version" and "versionCode" in package.json first.
//
//   DATA_DIR/update-key.pem       signing key. Keep it: apps only accept packages signed with the key of their build.
//   DATA_DIR/updates/<code>.wgt   the package, served as "/updates/<code>.wgt"
//   table config, key "version"   the update that "/open/app/version/check" offers
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import app from '../package.json' with { type: 'json' }
import { openExistingDatabase } from '../server/db/existingDatabase.ts'
import { config } from '../server/services/config.ts'
import { settings } from '../server/settings.ts'
import { buildApp } from './buildApp.mjs'
import { exitWithError } from './processes.mjs'
import { makePackage } from './updatePackage.ts'
import { privateKey } from './updateKey.mjs'

const { values, positionals } = parseArgs({ allowPositionals: true, options: { force: { type: 'boolean' } } })

const db = openDatabase(settings.dataDir)
const { name: appid, version: versionName, versionCode } = app
const phonesHave = Math.max(
  config({ db }, 'version')?.versionCode ?? 0,
  config({ db }, 'firstVersionCode') ?? 0,
)
if (versionCode <= phonesHave)
  exitWithError(
    `Phones would ignore this update: its versionCode is ${versionCode}, and they have ${phonesHave}. Raise "version" and "versionCode" in package.json first.`,
  )
if (await buildApp()) exitWithError('The app could not be built: see the lines above.')

const folder = join(settings.dataDir, 'updates')
const file = join(folder, `${versionCode}.wgt`)
mkdirSync(folder, { recursive: true })
writeFileSync(
  file,
  makePackage('dist', { appid, version: { name: versionName, code: versionCode } }, privateKey()),
)

const offer = {
  versionCode,
  versionName,
  updateType: 'wgt',
  forceUpdate: values.force ?? false,
  updateLog: positionals.join(';'),
  downloadUrl: `/updates/${versionCode}.wgt`,
}
db.run("INSERT OR REPLACE INTO config(key, value) VALUES('version', ?)", JSON.stringify(offer))
db.close()
console.log(`${file}: version ${versionName} is offered to older apps.`)

function openDatabase(dataDir) {
  try {
    return openExistingDatabase(dataDir)
  } catch (error) {
    return exitWithError(error.message)
  }
}
