import { imgCache } from './imgCache'
import { DEFAULT_AVATAR } from './mediaUrl'

const DEFAULT_FIT_HEIGHT = 112
const DEFAULT_AVATAR_WIDTH = 22

// The source of a picture in a list, by the size at which it shows in points. Take it once for each card: it
// changes from the address to the kept copy, and a picture that is on the screen would load again.

export const cachedImg = (url: string, width?: number): string => url && imgCache.cachedCover(url, width)

export const cachedImgFit = (url: string, height?: number): string =>
  url && imgCache.cachedCoverFit(url, height || DEFAULT_FIT_HEIGHT)

export const cachedAvatar = (url: string, width?: number, fallback = DEFAULT_AVATAR): string =>
  url ? imgCache.cachedCover(url, width || DEFAULT_AVATAR_WIDTH) : fallback
