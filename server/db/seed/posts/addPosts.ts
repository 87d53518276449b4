/*
 * Publishes the sample posts, questions and videos. Ids are a fixed first id plus the place in the
 * list, so inserting an entry in the middle shifts the ids after it. Exhibitions must be stored
 * before the posts that link to them by title, and videos before their danmaku.
 */
import type { Context } from '../../../context'
import { KIND } from '../../../services/content/kinds'
import { AUTHOR_IDS } from '../authors'
import { videoFileFields } from '../videoFiles'
import { addComment } from '../insert'
import { FIRST_IDS, contentIdByTitle, addPublished } from '../publish'
import { addWithReplies } from './addComments'
import { POSTS } from './posts'
import { QUESTIONS } from './questions'
import { DANMAKU, EVENING_DANMAKU, VIDEOS } from './videos'

export function addPosts(context: Context): void {
  POSTS.forEach(({ by, expo, city, place, power = 0, listed = [], sections, ...post }, i) =>
    addPublished(context, {
      ...post,
      id: FIRST_IDS.post + i,
      kind: KIND.picturePost,
      user_id: AUTHOR_IDS[by],
      row: {
        power,
        power_ids: listed.map((author) => AUTHOR_IDS[author]),
        link_id: expo ? contentIdByTitle(context, expo) : null,
        ...(city && { city }),
        ...place,
        data: sections ? { extraData: sections } : {},
      },
    }),
  )
}

export function addQuestions(context: Context): void {
  QUESTIONS.forEach(({ by, answers, ...question }, i) => {
    const id = FIRST_IDS.question + i
    addPublished(context, { ...question, id, kind: KIND.question, user_id: AUTHOR_IDS[by] })
    // Likes fall by 7 with each answer: 31, 24, 17. The parts spread the answers evenly, so three
    // come at 0.25, 0.5 and 0.75.
    answers.forEach(([author, text], n) =>
      addWithReplies(context, id, [author, text, 31 - n * 7], { part: (n + 1) / (answers.length + 1) }),
    )
  })
}

export function addVideos(context: Context): void {
  VIDEOS.forEach(({ by, cover, file, city, place, tags, ...video }, i) =>
    addPublished(context, {
      ...video,
      id: FIRST_IDS.video + i,
      kind: KIND.video,
      user_id: AUTHOR_IDS[by],
      imgs: [cover],
      row: { ...(city && { city }), ...place, data: { ...videoFileFields(file), tags } },
    }),
  )
  // The first id belongs to the first entry of `VIDEOS`, so these lines follow whichever video is
  // listed first.
  addDanmaku(context, FIRST_IDS.video, DANMAKU)
  addDanmaku(context, contentIdByTitle(context, '上海，晚安'), EVENING_DANMAKU)
}

function addDanmaku(context: Context, content_id: number, lines: typeof DANMAKU): void {
  // Ids 21, 24, 27 and so on stay within the visitors (up to 108) for 30 lines.
  lines.forEach(([second, body], i) =>
    addComment(context, { kind: 'danmu', content_id, user_id: 21 + i * 3, body, second }),
  )
}
