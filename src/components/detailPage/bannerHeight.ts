const DEFAULT_RPX = 544
const MIN_RPX = 420
const MAX_RPX = 750

/** Height in rpx of a full-width banner for a picture of this aspect ratio (width / height). */
export function bannerHeight(ratio = 0): number {
  return ratio > 0 ? Math.round(Math.min(MAX_RPX, Math.max(MIN_RPX, 750 / ratio))) : DEFAULT_RPX
}
