import { imgCache } from './imgCache'
import { DEFAULT_AVATAR } from './mediaUrl'

const DEFAULT_FIT_HEIGHT_PX = 112
const DEFAULT_AVATAR_WIDTH_PX = 22

// `src` of a picture in a list: the path of the cached copy if there is one, or else the URL. `width` and `height` are
// the shown size in CSS px. Call these once per card: when a copy becomes available, the result changes, and a visible
// picture would load again.

export const cachedImg = (url: string, width?: number): string => url && imgCache.cachedCover(url, width)

export const cachedImgFit = (url: string, height?: number): string =>
  url && imgCache.cachedCoverFit(url, height || DEFAULT_FIT_HEIGHT_PX)

export const cachedAvatar = (url: string, width?: number, fallback = DEFAULT_AVATAR): string =>
  url ? imgCache.cachedCover(url, width || DEFAULT_AVATAR_WIDTH_PX) : fallback
