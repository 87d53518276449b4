import type { Routes } from '../../context'
import { number, text } from '../../http/input'
import { origin } from '../../http/media'
import { config } from '../../services/config'
import { settings } from '../../settings'

interface Version {
  versionCode: number
  versionName: string
  updateType: string
  forceUpdate: boolean
  updateLog: string
  /** May be a path of this server. */
  downloadUrl: string
}

/** "/open/app", "/open/legal": what the app asks before anybody has signed in. */
export const appRoutes: Routes = (app, context) => {
  app.get('/open/app/config', () => {
    const { name, icp, psb } = settings.operator
    return { icpNumber: icp, psbNumber: psb, companyName: name }
  })

  app.get('/open/app/version/check', (request) => {
    const update = config<Version>(context, 'version')
    if (!update) return undefined

    // A native package is newer than the installed package, anything else than the running app.
    const installed = update.updateType === 'apk' ? number(request, 'pkgVersionCode') : 0
    if (update.versionCode <= (installed || number(request, 'versionCode'))) return undefined
    return { ...update, downloadUrl: new URL(update.downloadUrl, origin()).href }
  })

  app.get('/open/legal/doc', (request) => config(context, `legal:${text(request, 'code')}`))
}
