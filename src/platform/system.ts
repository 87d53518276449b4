export type Platform = 'ios' | 'android' | 'web'

const agent = navigator.userAgent

/** Which phone the app shows itself for. `?platform=ios` in the address shows another one's variant. */
export const platform: Platform = chosen() ?? detected()

export const osVersion = (/(?:Android |OS )(\d+(?:[._]\d+)*)/.exec(agent)?.[1] ?? '').replaceAll('_', '.')

function chosen(): Platform | undefined {
  const name = new URLSearchParams(location.search).get('platform')
  return (['ios', 'android', 'web'] as const).find((known) => known === name)
}

function detected(): Platform {
  if (/android/i.test(agent)) return 'android'
  const isTablet = /Macintosh/.test(agent) && navigator.maxTouchPoints > 1 // an iPad calls itself a Mac
  return isTablet || /iPhone|iPad|iPod/.test(agent) ? 'ios' : 'web'
}
