import { HOUR_MS } from '#shared/durations'
import type { Context } from '../../context'
import type { Kind } from '../../services/content/kinds'
import { seedOf } from './pictures/random'
import type { Picture } from './pictures'
import { addContent, addMark } from './insert'

/** The first id of each kind. Fixed ids give demo content the same address in each installation. */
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
  /** Users who added it to their favourites, by default a third of `likes`. */
  collects?: number
  /** Additional columns of `content`. */
  row?: Record<string, unknown>
}

/** Adds content with its views, likes and favourites. */
export function addPublished(
  context: Context,
  { hoursAgo, text, imgs, likes, collects = likes / 3, row, ...entry }: Entry,
): void {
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
  const people = sampleUsers(entry.title, Math.min(100, Math.ceil(Math.max(likes, collects) * 1.4))).filter(
    (id) => id !== entry.user_id,
  )
  people.forEach((id, i) => {
    const moment = at + ((i + 1) / (people.length + 1)) * hoursAgo * HOUR_MS
    addMark(context, id, 'view', entry.id, moment)
    if (i < likes) addMark(context, id, 'like', entry.id, moment)
    if (i < collects) addMark(context, id, 'collect', entry.id, moment)
  })
}

/** Picks `count` different users, with the title as seed. */
export function sampleUsers(title: string, count: number): number[] {
  const first = Math.abs(seedOf(title)) % 100
  return Array.from({ length: count }, (_, i) => 9 + ((first + i * 37) % 100))
}

/** Turns lines into paragraphs. A text with headings ("###") stays as it is. */
export const htmlOf = (text: string): string =>
  text.includes('###')
    ? text
    : text
        .split('\n')
        .map((line) => `<p>${line}</p>`)
        .join('')

export function contentIdByTitle({ db }: Context, title: string): number {
  const id = db.value('SELECT id FROM content WHERE title = ?', title)
  if (!id) throw new Error(`no content named "${title}"`)
  return id
}
