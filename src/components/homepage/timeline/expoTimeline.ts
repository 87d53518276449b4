import type { ExpoHistoryItem } from '@/api/homepage'
import type { Exhibition } from '@/api/records'
import { cachedImgFit } from '@/utils/media/cachedImages'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { parseDate, parseMoment } from '#shared/date'
import type { HomepageRecord } from '../owner'
import type { TimelineEntry } from './months'

const NO_PICTURE = '/static/img/createitemimg.png'
const PICTURE_HEIGHT_PX = 100
const MAX_FAVOURITES = 3

/** The field of an exhibition that shows a user's preferences: its category. */
export type Categorised = Pick<Partial<Exhibition>, 'typename1'>

const validDate = (date: Date): Date | undefined => (isNaN(date.getTime()) ? undefined : date)

/** Date on which the user viewed the exhibition. */
const browseDate = ({ joinTime, addtime }: ExpoHistoryItem): Date | undefined =>
  validDate(parseMoment(joinTime || addtime))

/** Timeline entries for viewed exhibitions: newest first, those without a date last. */
export function expoEntries(items: ExpoHistoryItem[]): TimelineEntry[] {
  return items
    .map((item) => ({
      id: item.lordid || item.id || '',
      title: item.title || '展会',
      picture: cachedImgFit(firstImageUrl(item.imgs, NO_PICTURE), PICTURE_HEIGHT_PX),
      line: formatZhanPeriod(item),
      avatars: item.playAvatars ?? [],
      note: `${item.followCount ?? item.playCount ?? 0}人关注`,
      date: browseDate(item) ?? validDate(parseDate(item.stime)),
    }))
    .sort((one, other) => (other.date?.getTime() ?? 0) - (one.date?.getTime() ?? 0))
}

/** Period of an exhibition, such as "2024.03.01-03.03", or else the day on which it was viewed. */
export function formatZhanPeriod(item: ExpoHistoryItem): string {
  const [first, last] = [item.stime, item.etime].map((day) => validDate(parseDate(day)))
  if (!first) return dayText(browseDate(item))
  if (!last) return dayText(first)
  const end = dayText(last)
  return `${dayText(first)}-${first.getFullYear() === last.getFullYear() ? end.slice(5) : end}`
}

function dayText(date: Date | undefined): string {
  if (!date) return ''
  const twoDigits = (value: number): string => String(value).padStart(2, '0')
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('.')
}

/** A user's favourite categories: first those of their exhibitions, then those of their profile. */
export function favouriteCategories(
  exhibitions: Categorised[],
  { business1, tag }: HomepageRecord,
): string[] {
  const fromExhibitions = mainCategories(exhibitions.map(({ typename1 }) => typename1))
  const fromProfile = mainCategories([business1, ...tagWords(tag)])
  return [...new Set([...fromExhibitions, ...fromProfile])].slice(0, MAX_FAVOURITES)
}

/** Main categories without duplicates, such as "消费品" for "消费品/家居". */
const mainCategories = (names: (string | undefined)[]): string[] => [
  ...new Set(names.map((name) => (name ?? '').split('/')[0].trim()).filter(Boolean)),
]

/** Splits tags at commas, semicolons and spaces. */
export const tagWords = (tag = ''): string[] => tag.split(/[,，;；\s]+/).filter(Boolean)
