/*
 * Turns the score and text pairs under each title in REVIEWS into comments on the content with
 * that title, which must be inserted first because contentIdByTitle throws otherwise.
 */
import { HOUR_MS } from '#shared/durations'
import type { Context } from '../../../context'
import { addComment } from '../insert'
import { ACCOUNT_IDS } from '../people'
import { sampleUsers, contentIdByTitle } from '../publish'
import { REVIEWS } from './reviews'

export function addReviews(context: Context): void {
  for (const [title, opinions] of Object.entries(REVIEWS)) {
    const contentId = contentIdByTitle(context, title)
    const pictures = context.db.value<string>('SELECT imgs FROM content WHERE id = ?', contentId)!.split(';')
    // Visitors only: the authors have their own relations to fairs and merchants.
    const guests = sampleUsers(`${title}?`, 100).filter((id) => id > ACCOUNT_IDS.lastAuthor)
    // Review 0 is 1.5 hours old and review 1 three hours, so the list runs from newest to oldest.
    // Reviews 1, 5, 9 and so on get a picture: of two pictures, review 5 takes index 1.
    opinions.forEach(([score, body], i) =>
      addComment(context, {
        kind: 'review',
        content_id: contentId,
        user_id: guests[i],
        score,
        body,
        imgs: i % 4 === 1 ? pictures[i % pictures.length] : '',
        city: '上海市',
        created_at: context.now() - (1 + i) * 1.5 * HOUR_MS,
      }),
    )
  }
}
