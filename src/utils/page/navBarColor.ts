import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import * as navigation from '@/platform/navigation'
import { normalizeHexColor } from '@/utils/text/color'

const WHITE = '#FFFFFF'

interface Options {
  /** Applies the colour even if it hasn't changed. */
  force?: boolean
  /** No page owns the bar afterwards. */
  restore?: boolean
  /** Route of the calling page, without a leading slash; by default the current one. */
  route?: string
}

let lastNavBarColor = ''
let navBarOwnerRoute = ''

/** Sets the colour of the system's navigation bar for a page. */
export function setSystemNavBarColor(color: unknown, { force, restore, route }: Options = {}): void {
  const applied = normalizeHexColor(color)
  if (!force && applied === lastNavBarColor) return

  device.setNavigationBarColor(applied)
  lastNavBarColor = applied
  navBarOwnerRoute = restore ? '' : (route ?? currentRoutePath())
}

/** Resets the bar to white, unless another page has coloured it since. */
export function restoreSystemNavBarColor({ route = currentRoutePath() }: Pick<Options, 'route'> = {}): void {
  const isOwnedByOther = route && navBarOwnerRoute && route !== navBarOwnerRoute
  if (!isOwnedByOther) setSystemNavBarColor(WHITE, { force: true, restore: true, route })
}

export const currentRoutePath = (): string => navigation.pages().at(-1)?.route ?? ''

/** Colours the system's navigation bar when the page is shown, and resets it when the page closes. */
export const navBarColorMixin = (color: string) =>
  defineComponent({
    onShow() {
      setSystemNavBarColor(color, { force: true, route: this.$page.route })
    },

    onUnload() {
      restoreSystemNavBarColor({ route: this.$page.route })
    },
  })
