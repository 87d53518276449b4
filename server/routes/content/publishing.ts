/*
 * Reads the forms of posts and exhibitions into columns and hands them to the services that store
 * them. The saving route first settles the user, the kind, the status and the ids of the save. It
 * then passes a read callback, so the rest of the form is read when the service asks for it.
 * Columns that all kinds share come from columnsOf, to which videos and exhibitions add data of
 * their own. The two GET routes let an app ask about earlier saves of the logged-in user.
 */
import type { FastifyRequest } from 'fastify'
import { INTERACTION_RIGHT, VISIBILITY } from '#shared/audience'
import { htmlToText } from '#shared/htmlText'
import { TEXT_LIMITS } from '#shared/textLimits'
import { DRAFT, POST_STATE } from '#shared/states'
import type { Context, Routes } from '../../context'
import { id, ids, isSent, json, number, optionalId, rawText, readForm, text, integer } from '../../http/input'
import { LONG_TEXT, perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { fail } from '../../http/reply'
import { readSaveIds, readSave } from '../../http/saves'
import { cleanHtml } from '../../services/content/cleanHtml'
import { hasPublished } from '../../services/content/legacySaves'
import { KIND, type Kind } from '../../services/content/kinds'
import {
  exhibitionIdOrNull,
  type PostColumns,
  type PostForm,
  savePost,
} from '../../services/content/publishing'
import { findStoredSaves } from '../../services/content/saveVersions'
import { emptyFacts, FACT_LIMITS, saveExhibition } from '../../services/exhibitions/publishing'
import { sentFiles, sentPictures } from '../../services/files/files'
import { storedPoint } from '../../services/places'

/**
 * Also decides which kinds the route accepts: a kind without an entry here is answered with 400. A
 * new kind needs its limit added before it can be saved.
 */
const MAX_TITLE_CHARS: Partial<Record<Kind, number>> = {
  [KIND.question]: TEXT_LIMITS.title.question,
  [KIND.picturePost]: TEXT_LIMITS.title.post,
  [KIND.video]: TEXT_LIMITS.title.post,
  [KIND.exhibition]: TEXT_LIMITS.title.exhibition,
}

/** Reads the columns that all posts have. The author comes from the login, never from the form. */
function columnsOf(context: Context, request: FastifyRequest, maxTitleChars: number): PostColumns {
  // The city key is missing from the result if the form did not send location, while a blank
  // location gives null, so the service can tell "unchanged" from "none". Pictures beyond the
  // limit are cut off without an error.
  const power = integer(request, 'datapower', VISIBILITY.all, VISIBILITY.all, VISIBILITY.allBut)
  // Just two audiences have a list of users. For the others this is undefined and an empty list is
  // stored, even if the form still sends ids from an earlier choice.
  const userListName = { [VISIBILITY.some]: 'useryes', [VISIBILITY.allBut]: 'userno' }[power]
  return {
    title: text(request, 'title', maxTitleChars),
    body: cleanHtml(context, rawText(request, 'content')),
    imgs: sentPictures(context, rawText(request, 'imgs')).slice(0, TEXT_LIMITS.post.pictures).join(';'),
    power,
    power_ids: JSON.stringify(userListName ? ids(request, userListName) : []),
    who_comment: integer(
      request,
      'whocanping',
      INTERACTION_RIGHT.all,
      INTERACTION_RIGHT.all,
      INTERACTION_RIGHT.author,
    ),
    who_share: integer(
      request,
      'whocanzhuan',
      INTERACTION_RIGHT.all,
      INTERACTION_RIGHT.all,
      INTERACTION_RIGHT.author,
    ),
    download: integer(request, 'allowdownload', 1, 0, 1),
    // Privacy: only a place that the user has marked is stored, not the device's position.
    place: text(request, 'locationName', 100) || null,
    address: text(request, 'locationAdd') || null,
    ...storedPoint(number(request, 'locationLat'), number(request, 'locationLng')),
    link_id: exhibitionIdOrNull(context, optionalId(request, 'tiplordid')),
    ...(isSent(request, 'location') && { city: text(request, 'location', 50) || null }),
  }
}

/** Data of a video post. Its file must be stored on this server. */
function videoDataOf(context: Context, request: FastifyRequest) {
  // The first file counts and further ones are dropped. Without a file this is an empty string,
  // which a draft may have but requirePublishable refuses.
  const [videos = ''] = sentFiles(context, rawText(request, 'videos'), 'video', () => '视频')
  return {
    videos,
    videoWidth: integer(request, 'videoWidth', 0, 0, 10_000),
    videoHeight: integer(request, 'videoHeight', 0, 0, 10_000),
  }
}

/** Data of an exhibition. Fields that its form lacks, such as the price of a ticket, stay unchanged. */
function readExhibition(request: FastifyRequest) {
  // The facts come as one JSON object in the field shows. A null there counts as an empty object,
  // since numbersToTexts wraps it with Object(). Numbers at its top level become texts, such as 12
  // to "12", and other values pass as they are.
  return {
    title2: text(request, 'title2', TEXT_LIMITS.title.inEnglish),
    syncbaizhou: integer(request, 'syncbaizhou', 1, 0, 1),
    facts: readForm(emptyFacts(), numbersToTexts(json(request, 'shows')), FACT_LIMITS),
  }
}

/** Unifies the ids of a form, which are sent as numbers or as texts. */
const numbersToTexts = (record: unknown): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(Object(record)).map(([name, value]) => [
      name,
      typeof value === 'number' ? `${value}` : value,
    ]),
  )

/** Repeats the validation of the forms, with their messages. */
function requirePublishable(kind: Kind, { title, body, imgs }: PostColumns, videos?: string): void {
  // The checks apply to publishing alone, so a draft may lack any of these. The first failure ends
  // the request, so the user sees one message at a time.
  if (kind === KIND.picturePost && !imgs) fail(400, '请选择图片')
  if (kind === KIND.video && !videos) fail(400, '请选择视频')
  // A video needs just one of the two. The text is compared without its tags, because "<p> </p>"
  // is not empty as HTML.
  if (kind === KIND.video && !title && !htmlToText(body).trim()) fail(400, '请输入标题或内容')
  if (kind !== KIND.video && !title) fail(400, kind === KIND.question ? '请输入问答标题' : '请输入标题')
  if (kind === KIND.question && !body) fail(400, '请输入问答描述')
}

/** "/open/home/txtadd": saves drafts and publishes posts and exhibitions. */
export const publishingRoutes: Routes = (app, context) => {
  app.get('/open/home/saves', (request) =>
    findStoredSaves(context, requireUser(request), readSaveIds(request, 'names')),
  )

  /** For older apps that got no reply: whether their new entry has been published. */
  app.get('/open/home/sent', (request) =>
    hasPublished(context, requireUser(request), text(request, 'clientId', 64)),
  )

  app.post('/open/home/txtadd', { ...perMinute(60), ...LONG_TEXT }, (request) => {
    const me = requireUser(request)
    // The cast checks nothing. The lookup in the next line does, as it fails for ids that are no
    // kind or have another form.
    const kind = id(request, 'typeid') as Kind
    const maxTitleChars = MAX_TITLE_CHARS[kind] ?? fail(400, '参数错误')
    // Kept beside the reduced status because an exhibition that was offline is treated
    // differently, while for posts offline is the same as a draft.
    const sentStatus = integer(request, 'statusid', DRAFT, DRAFT, POST_STATE.offline)
    // Every status other than public is saved as a draft, including the values between the two.
    const status = sentStatus === POST_STATE.public ? POST_STATE.public : DRAFT
    const save = readSave(request, optionalId(request, 'lordid'))
    if (kind === KIND.exhibition) {
      // The exhibition form names its position differently from the place of a post. The result is
      // spread after columnsOf, so that its columns win over those read from locationLat and
      // locationLng.
      const point = () => storedPoint(number(request, 'latitude'), number(request, 'longitude'))
      return saveExhibition(context, me, save, {
        isPublished: status === POST_STATE.public,
        wasOffline: sentStatus === POST_STATE.offline,
        read: () => ({
          ...readExhibition(request),
          columns: { ...columnsOf(context, request, maxTitleChars), ...point() },
        }),
      })
    }

    // Runs when savePost calls it, so a refusal by the validation surfaces from inside that call.
    const read = (): PostForm => {
      const columns = columnsOf(context, request, maxTitleChars)
      const data = kind === KIND.video ? videoDataOf(context, request) : undefined
      // For kinds other than video, data is undefined and the check for a file does not apply.
      if (status === POST_STATE.public) requirePublishable(kind, columns, data?.videos)
      return { columns, data }
    }
    return savePost(context, me, save, { kind, status, read })
  })
}
