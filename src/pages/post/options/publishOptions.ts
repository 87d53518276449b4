import type { Id, PostDetail } from '@/api/records'
import type { MarkedPlace } from '@/components/fields/places'

/** What one chooses for a post besides its text and pictures. */
export interface PublishOptions {
  /** The exhibition that it belongs to. */
  selectedExhibitionObj: { id: Id; name: string } | null
  selectedLocationObj: MarkedPlace | null
  /** Who sees it: the place in `PERMISSIONS`. */
  permissionIndex: number
  /** Users who alone see it, or who don't. */
  partialSelectedIds: number[]
  blockSelectedIds: number[]
  allowDownload: boolean
  /** Who may: the place in `AUDIENCES`. */
  commentIndex: number
  forwardIndex: number
}

export const PERMISSIONS = [
  '公开 · 所有人可见',
  '互相关注的人可见',
  '私密 · 仅自己可见',
  '部分可见',
  '不给谁看',
]
export const [PARTIAL, BLOCKED] = [3, 4]

export const AUDIENCES = ['所有人', '仅粉丝', '仅互关好友', '仅自己']

export const defaultOptions = (): PublishOptions => ({
  selectedExhibitionObj: null,
  selectedLocationObj: null,
  permissionIndex: 0,
  partialSelectedIds: [],
  blockSelectedIds: [],
  allowDownload: true,
  commentIndex: 0,
  forwardIndex: 0,
})

/** The options of a stored post. */
export function optionsOf(post: PostDetail): PublishOptions {
  const { tiplordid, tipname, locationName, locationAdd, locationLat, locationLng } = post
  const hasPlace = locationName || locationAdd || locationLat || locationLng
  return {
    selectedExhibitionObj: tiplordid ? { id: tiplordid, name: tipname ?? '' } : null,
    selectedLocationObj: hasPlace
      ? {
          name: locationName ?? '',
          address: locationAdd ?? '',
          lat: Number(locationLat) || 0,
          lng: Number(locationLng) || 0,
        }
      : null,
    permissionIndex: placeIn(PERMISSIONS, post.datapower),
    partialSelectedIds: idsIn(post.useryes),
    blockSelectedIds: idsIn(post.userno),
    allowDownload: Number(post.allowdownload ?? 1) === 1,
    commentIndex: placeIn(AUDIENCES, post.whocanping),
    forwardIndex: placeIn(AUDIENCES, post.whocanzhuan),
  }
}

/** The first for a number that has none. */
const placeIn = (names: string[], place: unknown): number => (names[Number(place)] ? Number(place) : 0)

const idsIn = (text: string | undefined): number[] => (text ?? '').split(',').map(Number).filter(isId)

const isId = (id: number): boolean => id > 0

/** The options as the server takes them. */
export function optionFields(options: PublishOptions): object {
  const { permissionIndex, selectedLocationObj: place } = options
  return {
    tiplordid: Number(options.selectedExhibitionObj?.id) || null,
    locationName: place && place.name,
    locationAdd: place && place.address,
    locationLat: place?.lat || null,
    locationLng: place?.lng || null,
    allowdownload: Number(options.allowDownload),
    whocanping: options.commentIndex,
    whocanzhuan: options.forwardIndex,
    datapower: permissionIndex,
    useryes: permissionIndex === PARTIAL ? options.partialSelectedIds.join() : '',
    userno: permissionIndex === BLOCKED ? options.blockSelectedIds.join() : '',
  }
}
