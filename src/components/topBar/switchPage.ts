import * as navigation from '@/platform/navigation'

/** Opens a neighbouring page in place of this one, so that going to and fro leaves no trail. */
export function switchPage(url: navigation.PagePath): void {
  navigation.cancelPending(url) // the last tap counts
  if (`/${navigation.pages().at(-1)?.route}` !== url) void navigation.redirect(url)
}
