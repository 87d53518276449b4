import type { Exhibition, Id } from '@/api/records'
import { firstImageUrl, resolveMediaUrl } from '@/utils/media/mediaUrl'
import { countOf } from '@/utils/text/counts'

const DEFAULT_COVER = '/static/img/bg01.png'

/** An exhibition as lists show it. Each list uses some of the fields. */
export interface ExhibitionCard {
  id: Id
  name: string
  title2: string
  coverImage: string
  /** Readable text for the period. */
  showTime: string
  startDate: string
  endDate: string
  cityName: string
  location: string
  /** "3.2km", or "" if unknown. */
  distance: string
  intro: string
  followCount: number
  participantAvatars: string[]
}

/** An exhibition from the server. Some endpoints use other names for the same fields. */
export interface ExhibitionRecord extends Partial<Omit<Exhibition, 'coverImage'>> {
  coverImage?: string | string[]
  englishName?: string
  nameEn?: string
  startTime?: string
  endTime?: string
  description?: string
  summary?: string
}

/** `defaults` replace a missing name, location or intro. */
export function exhibitionCard(
  item: ExhibitionRecord,
  defaults: Partial<ExhibitionCard> = {},
): ExhibitionCard {
  return {
    id: item.lordid ?? item.id ?? '',
    name: item.name || item.title || defaults.name || '展会标题',
    title2: item.title2 || item.englishName || item.nameEn || '',
    coverImage: firstImageUrl(item.coverImage || item.imgs, DEFAULT_COVER),
    showTime: item.showTime ?? '',
    startDate: item.startDate || item.startTime || '',
    endDate: item.endDate || item.endTime || '',
    cityName: item.cityName || '',
    location: item.location || item.addr || defaults.location || '',
    distance: item.distance || '',
    intro: item.intro || item.description || item.summary || defaults.intro || '',
    followCount: countOf(item.followCount ?? item.lick),
    participantAvatars: (item.participantAvatars ?? []).map((avatar) => resolveMediaUrl(avatar)),
  }
}

/** Place and distance: "上海 · 3.2km". */
export function placeAndDistance({ cityName, location, distance }: ExhibitionCard): string {
  return [cityName || location, distance].filter(Boolean).join(' · ') || '未知地点'
}
