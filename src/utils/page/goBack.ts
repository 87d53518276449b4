import * as navigation from '@/platform/navigation'

/** Closes the page on top; where nothing lies below it, `url` opens in its place. */
export async function goBackOr(url: navigation.PageUrl = '/pages/index/index'): Promise<void> {
  try {
    await navigation.back()
  } catch {
    await navigation.relaunch(url)
  }
}
