export type Platform = 'ios' | 'android' | 'web'

const userAgent = navigator.userAgent

/** Decides which variant of the app is shown; "web" on a desktop. `?platform=ios` in the URL overrides it. */
export const platform: Platform = platformInUrl() ?? detectedPlatform()

export const osVersion = (/(?:Android |OS )(\d+(?:[._]\d+)*)/.exec(userAgent)?.[1] ?? '').replaceAll('_', '.')

function platformInUrl(): Platform | undefined {
  const name = new URLSearchParams(location.search).get('platform')
  return (['ios', 'android', 'web'] as const).find((known) => known === name)
}

function detectedPlatform(): Platform {
  if (/android/i.test(userAgent)) return 'android'
  const isTablet = /Macintosh/.test(userAgent) && navigator.maxTouchPoints > 1 // an iPad calls itself a Mac
  return isTablet || /iPhone|iPad|iPod/.test(userAgent) ? 'ios' : 'web'
}
