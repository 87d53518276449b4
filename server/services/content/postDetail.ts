import { VISIBILITY } from '#shared/audience'
import { POST_STATE } from '#shared/states'
import type { Context } from '../../context'
import { resolveHtmlMedia, mediaUrl, mediaUrls } from '../../http/media'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { commentCount } from './commentList'
import { canSee, type ContentRow, firstPicture, isSuspended, VISIBLE } from './content'
import { POSTS } from './kinds'
import { hasMark } from './marks'
import { postsOf } from './posts'
import { editOf } from './publishing'
import { hasBlocked } from '../accounts/anonymity'
import { DELETED_NAME, findUser, visibleField } from '../accounts/users'

/**
 * A post, question, exhibition or video with all that its page shows. Users outside its audience only get the
 * fields from which the app tells them why. With `edited`, the author sees their unpublished changes.
 */
export function postDetail(context: Context, me: number, id: number, edited = false) {
  const { db } = context
  const stored = db.get<ContentRow>(
    `SELECT * FROM content WHERE id = ? AND kind IN(${POSTS}) AND deleted_at IS NULL`,
    id,
  )
  if (!stored) return fail(404, '内容不存在或已删除')
  const post = (edited && stored.user_id === me && editOf(context, stored)) || stored

  const isOwn = post.user_id === me
  if (!isOwn && (post.status === POST_STATE.offline || isSuspended(context, id))) fail(460, '内容已下架')
  if (!isOwn && !post.public) fail(404, '内容不存在或已删除')
  if (!isOwn && hasBlocked(context, post.user_id, me)) fail(460, '无权查看该内容')

  const access = accessOf(context, me, post)
  return isOwn || canSee(context, me, id) ? { ...access, ...wholePost(context, me, post) } : access
}

/**
 * Only the author gets the whole list of users who may, or may not, see the post. Others just learn whether
 * they are on it.
 */
function accessOf(context: Context, me: number, post: ContentRow) {
  const listed = (JSON.parse(post.power_ids) as number[]).filter((id) => post.user_id === me || id === me)
  return {
    lordid: post.id,
    typeid: post.kind,
    statusid: post.status,
    addcode: post.user_id,
    datapower: post.power,
    useryes: post.power === VISIBILITY.some ? listed.join() : '',
    userno: post.power === VISIBILITY.allBut ? listed.join() : '',
    guanzhuta: hasMark(context, me, 'follow', post.user_id),
    authorFollowsMe: hasMark(context, post.user_id, 'follow', me),
  }
}

function wholePost(context: Context, me: number, post: ContentRow) {
  // An allowlist: other stored fields may be private to the author.
  const facts = JSON.parse(post.data)
  const { title2, syncbaizhou, shows, videos, videoWidth, videoHeight, tags, extraData } = facts
  return {
    title2,
    syncbaizhou,
    videoWidth,
    videoHeight,
    tags,
    extraData,
    ...postsOf(context, [post.id])[0],
    talk: commentCount(context, me, post.id),
    title: post.title,
    imgs: mediaUrls(post.imgs),
    cover: mediaUrl(firstPicture(post)),
    content: resolveHtmlMedia(post.body),
    isdianzan: hasMark(context, me, 'like', post.id),
    isshoucang: hasMark(context, me, 'collect', post.id),
    ...authorOf(context, post.user_id),
    adddate: timeText(post.published_at ?? post.created_at),
    location: post.city ?? '',
    locationName: post.place ?? '',
    locationAdd: post.address ?? '',
    locationLat: post.lat,
    locationLng: post.lng,
    latitude: post.lat,
    longitude: post.lng,
    whocanping: post.who_comment,
    whocanzhuan: post.who_share,
    allowdownload: post.download,
    shareNum: post.shares,
    ...linkOf(context, me, post.link_id),
    ...(typeof videos === 'string' && { videos: mediaUrl(videos) }),
    ...(shows !== undefined && { startdatastj: shows }),
    ...(post.user_id === me && { version: post.client_id ?? undefined }),
  }
}

function authorOf({ db }: Context, userId: number) {
  const user = findUser(db, userId)
  const title = visibleField(user, 'title')
  const city = visibleField(user, 'city')
  const nickname = user?.nickname ?? DELETED_NAME
  const avatar = mediaUrl(user?.avatar)
  return {
    addname: nickname,
    addimg: avatar,
    authortitle: title,
    authorcity: city,
    author: { userid: userId, nickname, avatar, usertitle: title, location: city },
  }
}

/** The linked exhibition. Its name is hidden from users who may not see it, and empty if it was deleted. */
function linkOf({ db }: Context, me: number, linkId: number | null) {
  if (!linkId) return {}

  const link = db.get<ContentRow & { visible: number }>(
    `SELECT c.*, ${VISIBLE} AS visible FROM content c WHERE c.id = :linkId AND c.deleted_at IS NULL`,
    { linkId, me },
  )
  if (!link?.visible) return { tiplordid: linkId, tipname: link ? '展会' : '', tipimg: '', tipdesc: '' }

  return {
    tiplordid: linkId,
    tipname: link.title,
    tipimg: mediaUrl(firstPicture(link)),
    tipdesc: [link.city, link.place].filter(Boolean).join(' · '),
    tipaddress: link.address ?? '',
  }
}
