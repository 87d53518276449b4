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
  /** URL, or a path on this server. */
  downloadUrl: string
}

/** "/open/app", "/open/legal": data that the app needs before a login. */
export const appRoutes: Routes = (app, context) => {
  app.get('/open/app/config', () => {
    const { name, icp, psb } = settings.operator
    return { icpNumber: icp, psbNumber: psb, companyName: name }
  })

  app.get('/open/app/version/check', (request) => {
    const update = config<Version>(context, 'version')
    if (!update) return undefined

    // An APK is compared with the installed package, other updates with the running app.
    const installed = update.updateType === 'apk' ? number(request, 'pkgVersionCode') : 0
    if (update.versionCode <= (installed || number(request, 'versionCode'))) return undefined
    return { ...update, downloadUrl: new URL(update.downloadUrl, origin()).href }
  })

  app.get('/open/legal/doc', (request) => config(context, `legal:${text(request, 'code')}`))
}
