import { currentUserId } from '@/utils/login/session'
import { VISIBILITY } from '#shared/audience'
import { ACTIVITY_STATE, POST_STATE, PRODUCT_STATE } from '#shared/states'
import type { DetailStateType } from './presets'

type Value = number | string | null

interface Author {
  userid?: Value
  userId?: Value
}

interface ViewOptions {
  /** Authors preview their own content, which is always shown. */
  isPreview?: boolean
  /** Id of the viewer; by default the signed-in user. */
  myId?: Value
}

const UNPUBLISHED: number[] = [PRODUCT_STATE.draft, PRODUCT_STATE.inReview, PRODUCT_STATE.rejected]

/** State of a tour or visa service; '' if it can be shown. */
export function stateFromProduct(
  detail: { statusid?: Value; addcode?: Value; adduserid?: Value },
  { isPreview, myId }: ViewOptions = {},
): DetailStateType | '' {
  const status = parseFloat(String(detail.statusid))
  if (isPreview) return ''
  if (status === PRODUCT_STATE.offline || status === PRODUCT_STATE.offlineInReview) return 'offline'

  return UNPUBLISHED.includes(status) && !isViewer(detail.addcode || detail.adduserid, myId) ? 'private' : ''
}

/** State of an exhibition; '' if it can be shown. */
export function stateFromExhibition(
  { statusid, addcode, author }: { statusid?: Value; addcode?: Value; author?: Author | null },
  { isPreview, myId }: ViewOptions = {},
): DetailStateType | '' {
  if (isPreview || statusid == null || statusid === '' || Number(statusid) === POST_STATE.public) return ''
  if (Number(statusid) === POST_STATE.offline) return 'offline'
  return isViewer(addcode || author?.userid, myId) ? '' : 'private'
}

/** State of an activity; '' if it can be shown. */
export function stateFromActivity(
  detail: { state?: Value; statusId?: Value; author?: Author | null; addcode?: Value },
  { isPreview, myId }: ViewOptions = {},
): DetailStateType | '' {
  const { state, statusId, author, addcode } = detail
  if (isPreview) return ''
  if (Number(state) === 1) return 'deleted'
  if (statusId == null || statusId === '' || Number(statusId) === ACTIVITY_STATE.public) return ''
  if (Number(statusId) === ACTIVITY_STATE.offline) return 'offline'
  return Number(statusId) === ACTIVITY_STATE.draft && isViewer(author?.userId || addcode, myId)
    ? ''
    : 'private'
}

export type VisibilityCheck =
  | { blocked: false; type?: undefined; desc?: undefined }
  | { blocked: true; type: DetailStateType; desc: string }

const RESTRICTED: number[] = [VISIBILITY.friends, VISIBILITY.author, VISIBILITY.some, VISIBILITY.allBut]

/** Checks whether the viewer belongs to the audience that the author has chosen for a post. */
export function checkVisibility(
  detail: {
    datapower?: Value
    useryes?: string | null
    userno?: string | null
    addcode?: Value
    author?: Author | null
    isFollowed?: boolean
    isFollow?: boolean
    guanzhuta?: boolean
    authorFollowsMe?: boolean
  },
  { isPreview, myId }: ViewOptions = {},
): VisibilityCheck {
  const seenBy = Number(detail.datapower ?? VISIBILITY.all)
  const viewer = viewerId(myId)
  const isAuthor = isViewer(detail.addcode || detail.author?.userid || detail.author?.userId, myId)
  const follows = detail.isFollowed || detail.isFollow || detail.guanzhuta
  if (isPreview || !RESTRICTED.includes(seenBy)) return { blocked: false }

  const isForAllBut = seenBy === VISIBILITY.allBut
  if (!viewer)
    return isForAllBut ? { blocked: false } : { blocked: true, type: 'login', desc: '登录后即可查看该内容' }

  const refuse = (desc: string): VisibilityCheck => ({ blocked: true, type: 'permission', desc })
  if (isForAllBut && splitIds(detail.userno).includes(viewer)) return refuse('你没有权限查看该内容')
  if (isForAllBut || isAuthor) return { blocked: false }
  if (seenBy === VISIBILITY.author) return refuse('该内容为私密内容，仅作者本人可见')
  if (seenBy === VISIBILITY.friends && !(follows && detail.authorFollowsMe))
    return refuse('该内容仅互相关注的人可见')
  if (seenBy === VISIBILITY.some && !splitIds(detail.useryes).includes(viewer))
    return refuse('该内容仅指定用户可见')
  return { blocked: false }
}

function splitIds(joined: string | null | undefined): string[] {
  return (joined ?? '').split(',').map((id) => id.trim())
}

function viewerId(myId: Value | undefined): string {
  return String(myId ?? currentUserId()).trim()
}

function isViewer(author: Value | undefined, myId: Value | undefined): boolean {
  const viewer = viewerId(myId)
  return viewer !== '' && String(author ?? '').trim() === viewer
}

/** The HTTP client's texts for a failed server or a missing endpoint. They say nothing about the content. */
const SERVER_FAILED = /^(服务器错误|后端返回了错误页面|接口不存在)/

/** States by the text of the error. The first match counts. */
const STATE_BY_MESSAGE: [RegExp, DetailStateType][] = [
  [SERVER_FAILED, 'error'],
  [/未登录|请登录|登录已?(失效|过期)|token.*(无效|失效|过期)/i, 'login'],
  [/下架|下线|已停止|停售/, 'offline'],
  [/未公开|尚未发布|暂未发布|尚未公开/, 'private'],
  [/无权|没有权限|权限不足|不可见|仅.*可见/, 'permission'],
  [/删除|不存在|找不到|已失效|已被移除/, 'deleted'],
]

/** Reason why a user can't be found; '' for other errors, where a retry may help. */
export function absenceFromError(error: unknown): 'left' | 'suspended' | 'nobody' | '' {
  const { message = '' } = (error ?? {}) as { message?: string }
  if (message.includes('用户已注销')) return 'left'
  if (message.includes('用户已停用')) return 'suspended'
  return message.includes('用户不存在') ? 'nobody' : ''
}

/** State for content that failed to load. In doubt, guests are asked to log in, unless the network failed. */
export function stateFromError(
  error: unknown,
  { isLoggedIn = true }: { isLoggedIn?: boolean } = {},
): DetailStateType {
  const { code, message = '' } = (error ?? {}) as { code?: number; message?: string }
  const absence = absenceFromError(error)
  if (absence) return absence
  if (code === 401) return 'login'
  if (code === 403) return 'permission'
  if (code === 404 || code === 410) return 'deleted'

  const state = STATE_BY_MESSAGE.find(([pattern]) => pattern.test(message))?.[1]
  if (state) return state

  const networkFailed = code === undefined && /网络|超时|timeout|fail|请求失败/i.test(message)
  return isLoggedIn || networkFailed ? 'error' : 'login'
}
