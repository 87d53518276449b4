/** Wherever the server stands: the app reads all times as China's (`parseMoment`). */
const clock = new Intl.DateTimeFormat('sv-SE', {
  timeZone: 'Asia/Shanghai',
  dateStyle: 'short',
  timeStyle: 'medium',
})

/** Epoch ms as "YYYY-MM-DD HH:mm:ss" in China; "" for none. */
export const timeText = (ms: number | null | undefined): string => (ms ? clock.format(ms) : '')

export const dateText = (ms: number | null | undefined): string => timeText(ms).slice(0, 10)

/** Reads "YYYY-MM-DD", also with " HH:mm" or " HH:mm:ss" behind it, in China; null for no time, or one of another age. */
export function readTime(text: string): number | null {
  const [, date, time = '00:00', seconds = ':00'] =
    /^((?:19|2\d)\d\d-\d\d-\d\d)(?:[ T](\d\d:\d\d)(:\d\d)?)?/.exec(text.trim().replaceAll('/', '-')) ?? []
  const asUtc = Date.parse(`${date}T${time}${seconds}Z`)
  if (Number.isNaN(asUtc)) return null

  const offset = (ms: number) => Date.parse(`${clock.format(ms).replace(' ', 'T')}Z`) - ms
  // The second look matters where the offset changes between the two (daylight saving).
  return asUtc - offset(asUtc - offset(asUtc))
}

const DAY_MS = 24 * 3_600_000

/** The number of the day in which `ms` lies, as the tables of figures count them. */
export const dayOf = (ms: number): number => Date.parse(dateText(ms)) / DAY_MS

/** Such a day as "03-05". */
export const dayLabel = (day: number): string => new Date(day * DAY_MS).toISOString().slice(5, 10)

/** Midnight of the day in which `ms` lies. */
export const dayStart = (ms: number): number => readTime(dateText(ms)) ?? ms
