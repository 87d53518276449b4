/*
 * Converts an activity between the server's record and the texts and objects that a form edits.
 * `formOf` fills every gap with an empty value, and `activityFields` flattens the place and
 * exhibition again. The two have to agree on what stands for "none", so that an unedited activity
 * keeps its meaning when sent back.
 */
import type { ActivityDetail } from '@/api/activity'
import type { MarkedPlace } from '../options/publishOptions'

/** What an organiser fills in. Times are texts such as "2026-05-03 14:00". */
export interface ActivityForm {
  title: string
  /** HTML. */
  content: string
  categoryId: number
  categoryName: string
  tagNames: string
  startTime: string
  endTime: string
  deadline: string
  place: MarkedPlace | null
  exhibition: { id: number; name: string } | null
  /**
   * Kept as text; empty here corresponds to 0 on the server.
   */
  maxPeople: string
  feeAmount: string
}

export const emptyActivity = (): ActivityForm => ({
  title: '',
  content: '',
  categoryId: 0,
  categoryName: '',
  tagNames: '',
  startTime: '',
  endTime: '',
  deadline: '',
  place: null,
  exhibition: null,
  maxPeople: '',
  feeAmount: '',
})

export function formOf(activity: ActivityDetail): ActivityForm {
  const { locationName, location, locationLat, locationLng, exhibitionId } = activity
  const { startTime = '', endTime = '', feeType, feeAmount } = activity
  return {
    title: activity.title ?? '',
    content: activity.content ?? '',
    categoryId: activity.categoryId ?? 0,
    categoryName: activity.categoryName ?? '',
    tagNames: activity.tagNames ?? '',
    startTime,
    endTime: endBy(startTime, endTime),
    deadline: activity.deadline ?? '',
    place:
      locationName || location
        ? {
            name: locationName || location,
            address: location,
            lat: Number(locationLat) || 0,
            lng: Number(locationLng) || 0,
          }
        : null,
    exhibition: exhibitionId ? { id: exhibitionId, name: activity.exhibitionName ?? '' } : null,
    maxPeople: String(activity.maxPeople || ''),
    feeAmount: feeType === 1 ? String(feeAmount) : '',
  }
}

/** An end before its start moves to the end of that day. */
function endBy(start: string, end: string): string {
  // Comparing texts works because the format runs from year to minute with padded digits. A start
  // of "2026-05-03 14:00" with an end of "2026-05-03 09:00" gives "2026-05-03 23:50"; if either is
  // empty, the end stays as it is.
  return start && end && end < start ? `${start.split(' ', 1)[0]} 23:50` : end
}

/** As the server takes it. Without coordinates a place has none. */
export function activityFields(form: ActivityForm) {
  // Fields left in `fields` are sent unchanged.
  const { place, exhibition, maxPeople, feeAmount, ...fields } = form
  return {
    ...fields,
    location: place?.address || place?.name || '',
    locationName: place?.name ?? '',
    locationLat: place?.lat || undefined,
    locationLng: place?.lng || undefined,
    exhibitionId: exhibition?.id ?? 0,
    exhibitionName: exhibition?.name ?? '',
    maxPeople: Number(maxPeople) || 0,
    feeType: Number(Boolean(feeAmount)),
    feeAmount: Number(feeAmount) || 0,
  }
}
