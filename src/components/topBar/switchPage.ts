import * as navigation from '@/platform/navigation'

/** Replaces the page with a neighbouring one, so that switching adds nothing to the history. */
export function switchPage(url: navigation.PagePath): void {
  navigation.cancelPending(url) // the last tap counts
  if (`/${navigation.pages().at(-1)?.route}` !== url) void navigation.redirect(url)
}
