const DEFAULT_RPX = 544
const MIN_RPX = 420
const MAX_RPX = 750

/** Height in design units of a banner that fills the width with a picture of this ratio (width divided by height). */
export function bannerHeight(ratio = 0): number {
  return ratio > 0 ? Math.round(Math.min(MAX_RPX, Math.max(MIN_RPX, 750 / ratio))) : DEFAULT_RPX
}
