import { parseMoment } from '#shared/date'
import { reactiveNow } from '@/utils/reactiveNow'

const MINUTE_S = 60
const HOUR_S = 60 * MINUTE_S
const DAY_S = 24 * HOUR_S

const twoDigits = (value: number): string => String(value).padStart(2, '0')

const clockTime = (date: Date): string => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

const dayAndTime = (date: Date): string => `${date.getMonth() + 1}月${date.getDate()}日 ${clockTime(date)}`

const slashDate = (date: Date): string =>
  [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('/')

/** Formats by kind of list, for times more than an hour (`withinDay`) or a day (`older`) ago. */
const FORMS = {
  /** Interactions and fans. */
  interaction: { withinDay: dayAndTime, older: dayAndTime },
  notice: {
    withinDay: (_date: Date, seconds: number) => `${Math.floor(seconds / HOUR_S)}小时前`,
    older: slashDate,
  },
  card: { withinDay: clockTime, older: dayAndTime },
}

/**
 * "5秒前", "3分钟前", then the format of the list. "刚刚" for a time in the future, since clocks differ; "" for an
 * invalid time.
 */
export function formatTime(value: unknown, form: keyof typeof FORMS, now = reactiveNow()): string {
  const date = parseMoment(value)
  const seconds = Math.floor((now - date.getTime()) / 1000)
  if (Number.isNaN(seconds)) return ''
  if (seconds < 0) return '刚刚'
  if (seconds < MINUTE_S) return `${seconds}秒前`
  if (seconds < HOUR_S) return `${Math.floor(seconds / MINUTE_S)}分钟前`
  return FORMS[form][seconds < DAY_S ? 'withinDay' : 'older'](date, seconds)
}
