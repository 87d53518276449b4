import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import * as navigation from '@/platform/navigation'
import { normalizeHexColor } from '@/utils/text/color'

const WHITE = '#FFFFFF'

interface Options {
  /** Also when the bar has this colour already. */
  force?: boolean
  /** Gives the bar back: nobody owns it afterwards. */
  restore?: boolean
  /** The page that speaks, without a leading slash; the one on top unless given. */
  route?: string
}

let lastNavBarColor = ''
let navBarOwnerRoute = ''

/** Colours the system's navigation bar for one page. */
export function setSystemNavBarColor(color: unknown, { force, restore, route }: Options = {}): void {
  const applied = normalizeHexColor(color)
  if (!force && applied === lastNavBarColor) return

  device.setNavigationBarColor(applied)
  lastNavBarColor = applied
  navBarOwnerRoute = restore ? '' : (route ?? currentRoutePath())
}

/** Makes the bar white again, unless another page has coloured it since. */
export function restoreSystemNavBarColor({ route = currentRoutePath() }: Pick<Options, 'route'> = {}): void {
  const isOwnedByOther = route && navBarOwnerRoute && route !== navBarOwnerRoute
  if (!isOwnedByOther) setSystemNavBarColor(WHITE, { force: true, restore: true, route })
}

export const currentRoutePath = (): string => navigation.pages().at(-1)?.route ?? ''

/** A page whose colour reaches into the system's navigation bar. */
export const navBarColorMixin = (color: string) =>
  defineComponent({
    onShow() {
      setSystemNavBarColor(color, { force: true, route: this.$page.route })
    },

    onUnload() {
      restoreSystemNavBarColor({ route: this.$page.route })
    },
  })
