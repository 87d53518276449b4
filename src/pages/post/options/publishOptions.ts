/*
 * Defines the options of a post and converts them between the form's shape and the server's flat
 * fields. `optionsOf` reads a stored post and `optionFields` builds what is sent when saving. They
 * aren't exact inverses: reading keeps both id lists, but writing sends a list only if the chosen
 * visibility uses it. The choice lists supply the labels and also decide which stored numbers are
 * accepted.
 */
import type { PostOptionFields } from '@/api/publishing'
import type { Id, PostDetail } from '@/api/records'
import type { MarkedPlace } from '@/components/fields/places'
import { INTERACTION_RIGHT, VISIBILITY } from '#shared/audience'

/** Options of a post. Local drafts store them under these names. */
export interface PublishOptions {
  selectedExhibitionObj: { id: Id; name: string } | null
  selectedLocationObj: MarkedPlace | null
  /** Visibility: one of `VISIBILITY`. */
  permissionIndex: number
  /** The only users who see the post, with `VISIBILITY.some`. */
  partialSelectedIds: number[]
  /** Users who don't see the post, with `VISIBILITY.allBut`. */
  blockSelectedIds: number[]
  /**
   * Sent as 1 or 0. A stored post without the field counts as downloadable.
   */
  allowDownload: boolean
  /** Rights to comment and forward: one of `INTERACTION_RIGHT`. */
  commentIndex: number
  forwardIndex: number
}

interface Choice {
  value: number
  label: string
}

/**
 * `validChoice` returns the first entry for an unknown stored number, so reordering the list
 * changes that fallback.
 */
export const VISIBILITY_CHOICES: Choice[] = [
  { value: VISIBILITY.all, label: '公开 · 所有人可见' },
  { value: VISIBILITY.friends, label: '互相关注的人可见' },
  { value: VISIBILITY.author, label: '私密 · 仅自己可见' },
  { value: VISIBILITY.some, label: '部分可见' },
  { value: VISIBILITY.allBut, label: '不给谁看' },
]

export const INTERACTION_CHOICES: Choice[] = [
  { value: INTERACTION_RIGHT.all, label: '所有人' },
  { value: INTERACTION_RIGHT.fans, label: '仅粉丝' },
  { value: INTERACTION_RIGHT.friends, label: '仅互关好友' },
  { value: INTERACTION_RIGHT.author, label: '仅自己' },
]

/**
 * Unlike `validChoice`, gives an empty label for an unknown number.
 */
export const labelOf = (choices: Choice[], chosen: number): string =>
  choices.find(({ value }) => value === chosen)?.label ?? ''

/**
 * A function, so that each form gets its own object and id arrays to change.
 */
export const defaultOptions = (): PublishOptions => ({
  selectedExhibitionObj: null,
  selectedLocationObj: null,
  permissionIndex: VISIBILITY.all,
  partialSelectedIds: [],
  blockSelectedIds: [],
  allowDownload: true,
  commentIndex: INTERACTION_RIGHT.all,
  forwardIndex: INTERACTION_RIGHT.all,
})

export function optionsOf(post: PostDetail): PublishOptions {
  const { tiplordid, tipname, locationName, locationAdd, locationLat, locationLng } = post
  // One filled part is enough for a place; the others then become '' or 0. The number 0 counts as
  // missing here, but the string '0' doesn't.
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
    permissionIndex: validChoice(VISIBILITY_CHOICES, post.datapower),
    partialSelectedIds: parseIds(post.useryes),
    blockSelectedIds: parseIds(post.userno),
    allowDownload: Number(post.allowdownload ?? 1) === 1,
    commentIndex: validChoice(INTERACTION_CHOICES, post.whocanping),
    forwardIndex: validChoice(INTERACTION_CHOICES, post.whocanzhuan),
  }
}

/** Falls back to the first choice for an unknown value. */
const validChoice = (choices: Choice[], chosen: unknown): number =>
  (choices.find(({ value }) => value === Number(chosen)) ?? choices[0]).value

/**
 * '12,,x,7' gives [12, 7]: the empty part becomes 0 and `x` becomes NaN, and `isId` drops both.
 * Missing or empty text gives [].
 */
const parseIds = (text: string | undefined): number[] => (text ?? '').split(',').map(Number).filter(isId)

const isId = (id: number): boolean => id > 0

/** Converts options to the server's fields. */
export function optionFields(options: PublishOptions): PostOptionFields {
  // With `VISIBILITY.some` and the ids 3 and 8, `useryes` is '3,8' and `userno` is ''.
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
    useryes: permissionIndex === VISIBILITY.some ? options.partialSelectedIds.join() : '',
    userno: permissionIndex === VISIBILITY.allBut ? options.blockSelectedIds.join() : '',
  }
}
