/*
 * Publishes exhibitions, posts, questions and videos, then files them under topics and adds
 * comments. The order matters: posts look up exhibitions by title, topics search the stored
 * bodies, and comments are dated from the publication of their content. Ids are the first id of a
 * type plus the position in its list, so inserting an entry in the middle of a list moves the ids
 * of those after it. Choices must be seeded before this runs, as exhibitions look up their
 * category and region.
 */
import type { Context } from '../../../context'
import { dateText, dayStart } from '../../../http/time'
import { CHOICE } from '../../../services/choices'
import { choiceId } from '../choices'
import type { Film } from '../films'
import { addComment, addMark } from '../insert'
import { BY } from './authors'
import { COMMENTS, type Reply, type Voice } from './comments'
import { type Exhibition, EXHIBITIONS, VENUES } from './exhibitions'
import { POSTS } from './posts'
import { crowd, FIRST, HOUR, idOf, publish } from './publish'
import { QUESTIONS } from './questions'
import { FILED_UNDER, TOPICS } from './topics'
import { DANMAKU, VIDEOS } from './videos'

/** Everything that the home pages, the details and the exhibition lists show. */
export function addHomeContent(context: Context, films: readonly Film[]): void {
  EXHIBITIONS.forEach((exhibition, i) => addExhibition(context, exhibition, i))
  addPosts(context)
  addQuestions(context)
  addVideos(context, films)
  addTopics(context)
  // Keyed by title, so a changed title in the content lists has to be changed in `COMMENTS` as
  // well.
  for (const [title, comments] of Object.entries(COMMENTS)) {
    for (const comment of comments) {
      const { by, text, likes, imgs = [], replies = [] } = comment
      say(context, idOf(context, title), [by, text, likes], replies, imgs.map((img) => img.key).join(';'))
    }
  }
}

function addExhibition(context: Context, exhibition: Exhibition, i: number): void {
  const { db, now } = context
  const { title, english, category, days, about, imgs, by = 'planner' } = exhibition
  const venue = VENUES[exhibition.venue]
  const start = dayStart(now() + exhibition.from * 24 * HOUR)
  // One hour short of full days, so that the date shown as the end is the last day itself: 3 days
  // from midnight end 71 hours later, at 23:00 of the third day.
  const end = start + (days * 24 - 1) * HOUR
  // Gives varied but repeatable numbers from 14 to 96: 96 for the first exhibition, 67 for the
  // second, 38 for the third. The likes and the visitor and area figures below are multiples of
  // it, so they stay in proportion.
  const fans = 96 - ((i * 29) % 83)
  // Must name a child category, because the name of its parent is read through a join below.
  const leaf = choiceId(db, CHOICE.category, category)
  const region = choiceId(db, CHOICE.region, venue.city)
  const country = choiceId(db, CHOICE.region, venue.country)

  publish(context, {
    id: FIRST.exhibition + i,
    kind: 2,
    user_id: BY[by],
    hoursAgo: 24 * 9 + i * 7,
    title,
    text: `${about}\n开放时间：每天 9:00 至 17:00，最后一天 15:00 停止入场。\n凭实名预约免费入场，现场可以补办证件。`,
    imgs,
    likes: fans,
    row: {
      city: venue.city,
      place: venue.name,
      address: venue.address,
      lat: venue.lat,
      lng: venue.lng,
      start_at: start,
      end_at: end,
      cat_id: leaf,
      region_id: region,
      data: {
        title2: english,
        syncbaizhou: 1,
        shows: {
          showname: title,
          showtime: `${dateText(start)} 至 ${dateText(end)}`,
          addr: venue.address,
          period: 'one',
          jijie: String(3 + ((i * 5) % 19)),
          zhubancompany: `${title.split(' · ')[0]}组委会`,
          area1: String(db.value('SELECT parent_id FROM dics WHERE id = ?', country)),
          area2: country,
          cityid: region,
          typecode1: leaf,
          typecode2: '',
          typename1: db.value(
            'SELECT p.name FROM dics c JOIN dics p ON p.id = c.parent_id WHERE c.id = ?',
            leaf,
          ),
          listener: String(fans * 800),
          partner: String(fans * 9),
          showarea: String(fans * 1000),
          goodprice: '1280',
          goodareamin: '9',
          goodarea: String(fans * 300),
          badprice: '1080',
          badareamin: '36',
          badarea: String(fans * 500),
          feemenpiao: i % 5 === 4 ? '50' : '0',
        },
      },
    },
  })
}

function addPosts(context: Context): void {
  // `expo` holds the title of an exhibition and `listed` the keys of authors; both are turned into
  // ids here. The fixed fields follow `...post`, so a post can't override its id, kind or user.
  POSTS.forEach(({ by, expo, place, power = 0, listed = [], sections, ...post }, i) =>
    publish(context, {
      ...post,
      id: FIRST.post + i,
      kind: 31,
      user_id: BY[by],
      row: {
        power,
        power_ids: listed.map((author) => BY[author]),
        link_id: expo ? idOf(context, expo) : null,
        ...(place && { place: place.name, address: place.address, lat: place.lat, lng: place.lng }),
        data: sections ? { extraData: sections } : {},
      },
    }),
  )
}

function addQuestions(context: Context): void {
  QUESTIONS.forEach(({ by, answers, ...question }, i) => {
    const id = FIRST.question + i
    publish(context, { ...question, id, kind: 1, user_id: BY[by] })
    // The answers get 31, 24, 17, … likes. The question must be published first, since `say` reads
    // its date.
    answers.forEach(([author, text], n) => say(context, id, [author, text, 31 - n * 7]))
  })
}

function addVideos(context: Context, films: readonly Film[]): void {
  VIDEOS.forEach(({ by, cover, film, ...video }, i) => {
    // `film` is an index into `films`, so the order of that list matters.
    const { key, width, height } = films[film]
    publish(context, {
      ...video,
      id: FIRST.video + i,
      kind: 35,
      user_id: BY[by],
      imgs: [cover],
      row: { data: { videos: key, videoWidth: width, videoHeight: height, duration: '00:24' } },
    })
  })
  // These belong to the first video, with `second` as the position in it. The writers are users
  // 21, 24, 27 and so on.
  DANMAKU.forEach(([second, body], i) =>
    addComment(context, { kind: 'danmu', content_id: FIRST.video, user_id: 21 + i * 3, body, second }),
  )
}

/** A text joins the topics that it names. */
function addTopics(context: Context): void {
  const { db } = context
  for (const [name, info] of Object.entries(TOPICS)) {
    const topicId = db.insert('topics', { name, info })
    // Finds the name between two '#' anywhere in a body. Content published later isn't seen.
    const named = db.all<{ id: number }>("SELECT id FROM content WHERE body LIKE '%#' || ? || '#%'", name)
    const filed = (FILED_UNDER[name] ?? []).map((title) => idOf(context, title))
    // The set keeps a text that names the topic and is also filed under it from being added twice.
    for (const contentId of new Set([...named.map(({ id }) => id), ...filed])) {
      db.insert('topic_content', { topic_id: topicId, content_id: contentId })
    }
  }
}

/** A comment with its replies, written at some time since the content appeared. */
function say(
  context: Context,
  contentId: number,
  [by, body, likes = 0]: Reply,
  replies: readonly Reply[] = [],
  imgs = '',
): void {
  const since = context.db.value('SELECT published_at FROM content WHERE id = ?', contentId)!
  const span = context.now() - since
  // `part` is a share of the time since publication: 0 is the publication itself, 1 is now.
  const write = (voice: Voice, text: string, count: number, part: number, row: object): number => {
    const at = since + span * part
    const id = addComment(context, {
      content_id: contentId,
      user_id: idOfVoice(voice),
      body: text,
      city: '上海市',
      created_at: at,
      ...row,
    })
    // Likes are capped at 100 users and get the date of the comment.
    for (const fan of crowd(text, Math.min(count, 100))) addMark(context, fan, 'clike', id, at)
    return id
  }
  // From 0.1 to 0.7, depending on the length of the text, so each run gives the same value: 20
  // characters give 0.1 + 7 / 20 = 0.45.
  const part = 0.1 + (body.length % 13) / 20
  const parent_id = write(by, body, likes, part, { imgs })
  // The first reply has `reply_to` null and answers the comment itself; later ones answer the
  // reply before them. All share `parent_id`.
  let answered: number | null = null
  replies.forEach(([voice, text, count = 0], i) => {
    // Spreads the replies evenly over the remaining time without reaching the present: with `part`
    // 0.4 and two replies, they come at 0.6 and 0.8.
    const later = part + ((i + 1) / (replies.length + 1)) * (1 - part)
    answered = write(voice, text, count, later, { parent_id, reply_to: answered })
  })
}

/**
 * A number is already a user id; other voices are keys of `BY`.
 */
const idOfVoice = (voice: Voice): number => (typeof voice === 'number' ? voice : BY[voice])
