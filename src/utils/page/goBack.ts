import * as navigation from '@/platform/navigation'

/** Closes the current page. If there is none below, opens `url` instead. */
export async function goBackOr(url: navigation.PageUrl = '/pages/index/index'): Promise<void> {
  try {
    await navigation.back()
  } catch {
    await navigation.relaunch(url)
  }
}

/** Goes back to the page at `url`. If it isn't open below, it replaces all pages. */
export async function returnTo(url: navigation.PageUrl): Promise<void> {
  const [route] = url.slice(1).split('?')
  const open = navigation.pages()
  const steps = open.length - 1 - open.findLastIndex((page) => page.route === route)
  if (steps && steps < open.length) await navigation.back(steps)
  else await navigation.relaunch(url)
}
