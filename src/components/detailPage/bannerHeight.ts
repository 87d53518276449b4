const USUAL = 544
const LEAST = 420
const MOST = 750

/** Height in design units of a banner that fills the width with a picture of this ratio (width divided by height). */
export function bannerHeight(ratio = 0): number {
  return ratio > 0 ? Math.round(Math.min(MOST, Math.max(LEAST, 750 / ratio))) : USUAL
}
