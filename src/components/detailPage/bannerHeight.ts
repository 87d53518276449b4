const USUAL = 544
const MIN = 420
const MAX = 750

/** Height in design units of a banner that fills the width with a picture of this ratio (width divided by height). */
export function bannerHeight(ratio = 0): number {
  return ratio > 0 ? Math.round(Math.min(MAX, Math.max(MIN, 750 / ratio))) : USUAL
}
