import { HOUR_MS } from '#shared/durations'
import type { Context } from '../../context'
import type { Kind } from '../../services/content/kinds'
import { seedOf } from './pictures/random'
import type { Picture } from './pictures'
import { addContent, addMark } from './insert'

/** The first id of each kind: the demo content keeps its addresses from one installation to the next. */
export const FIRST_IDS = {
  exhibition: 1001,
  post: 2001,
  question: 3001,
  video: 4001,
  tour: 5001,
  visa: 6001,
  activity: 7001,
}

export interface Entry {
  id: number
  kind: Kind
  user_id: number
  hoursAgo: number
  title: string
  text: string
  imgs: readonly Picture[]
  likes: number
  /** More columns of `content`. */
  row?: Record<string, unknown>
}

/** Publishes one piece of content, with the people who have seen, liked and kept it since. */
export function publish(context: Context, { hoursAgo, text, imgs, likes, row, ...entry }: Entry): void {
  const at = context.now() - hoursAgo * HOUR_MS
  addContent(context, {
    ...entry,
    body: htmlOf(text),
    imgs: imgs.map((img) => img.key).join(';'),
    city: '上海市',
    created_at: at,
    published_at: at,
    ...row,
  })
  const people = sampleUsers(entry.title, Math.min(100, Math.ceil(likes * 1.4))).filter(
    (id) => id !== entry.user_id,
  )
  people.forEach((id, i) => {
    const moment = at + ((i + 1) / (people.length + 1)) * hoursAgo * HOUR_MS
    addMark(context, id, 'view', entry.id, moment)
    if (i < likes) addMark(context, id, 'like', entry.id, moment)
    if (i < likes / 3) addMark(context, id, 'collect', entry.id, moment)
  })
}

/** So many different people, others for every title. */
export function sampleUsers(title: string, count: number): number[] {
  const first = Math.abs(seedOf(title)) % 100
  return Array.from({ length: count }, (_, i) => 9 + ((first + i * 37) % 100))
}

/** Lines become paragraphs; a text with headings of its own stays as it was written. */
export const htmlOf = (text: string): string =>
  text.includes('###')
    ? text
    : text
        .split('\n')
        .map((line) => `<p>${line}</p>`)
        .join('')

/** The id of the content with this title. */
export function idOf({ db }: Context, title: string): number {
  const id = db.value('SELECT id FROM content WHERE title = ?', title)
  if (!id) throw new Error(`no content named "${title}"`)
  return id
}
