import * as navigation from '@/platform/navigation'

/** Closes the page on top; where nothing lies below it, `url` opens in its place. */
export async function goBackOr(url: navigation.PageUrl = '/pages/index/index'): Promise<void> {
  try {
    await navigation.back()
  } catch {
    await navigation.relaunch(url)
  }
}

/** Closes the pages above the one with this address; where it isn't open below, it opens alone. */
export async function returnTo(url: navigation.PageUrl): Promise<void> {
  const [route] = url.slice(1).split('?')
  const open = navigation.pages()
  const steps = open.length - 1 - open.findLastIndex((page) => page.route === route)
  if (steps && steps < open.length) await navigation.back(steps)
  else await navigation.relaunch(url)
}
