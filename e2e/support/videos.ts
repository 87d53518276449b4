import { readFileSync } from 'node:fs'
import { FILMS } from '../../server/db/seed/films'
import { addContent, addFile, addUser } from '../../server/db/seed/insert'
import { KIND } from '../../server/services/content/kinds'
import type { OwnServer } from './ownServer'

const MINUTE_MS = 60_000

/** Publishes so many videos with the demo films, the first one as the newest. Their titles count them. */
export function addVideos({ context }: OwnServer, count: number): void {
  const author = addUser(context)
  const films = FILMS.map(({ name, width, height }) => {
    const bytes = readFileSync(new URL(`../../server/db/seed/films/${name}`, import.meta.url))
    return { videos: addFile(context, author, name, bytes), videoWidth: width, videoHeight: height }
  })
  for (let n = 1; n <= count; n++)
    addContent(context, {
      kind: KIND.video,
      user_id: author,
      title: `第 ${n} 条`,
      data: films[n % films.length],
      published_at: context.now() - n * MINUTE_MS,
    })
}
