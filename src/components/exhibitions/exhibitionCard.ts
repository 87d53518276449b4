import type { Exhibition, Id } from '@/api/records'
import { firstImageUrl, resolveMediaUrl } from '@/utils/media/mediaUrl'
import { countOf } from '@/utils/text/counts'

const DEFAULT_COVER = '/static/img/bg01.png'

/** An exhibition in a list. Each list shows a part of it. */
export interface ExhibitionCard {
  id: Id
  name: string
  title2: string
  coverImage: string
  /** When, as people say it. */
  showTime: string
  /** As dates. */
  startDate: string
  endDate: string
  cityName: string
  location: string
  /** "3.2km"; empty when unknown. */
  distance: string
  intro: string
  followCount: number
  participantAvatars: string[]
}

/** Some replies name the same thing otherwise. */
export interface ExhibitionRecord extends Partial<Omit<Exhibition, 'coverImage'>> {
  coverImage?: string | string[]
  englishName?: string
  nameEn?: string
  startTime?: string
  endTime?: string
  description?: string
  summary?: string
}

/** `defaults` stand where the record is silent. */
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

/** Where an exhibition is and how far that is: "上海 · 3.2km". */
export function placeText({ cityName, location, distance }: ExhibitionCard): string {
  return [cityName || location, distance].filter(Boolean).join(' · ') || '未知地点'
}
