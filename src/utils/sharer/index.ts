import * as device from '@/platform/device'
import * as dialogs from '@/platform/dialogs'
import * as otherApps from '@/platform/otherApps'
import { logger } from '../logger'
import { DEFAULT_SHARE_THUMB, resolveMediaUrl } from '../media/mediaUrl'

/** Content to share with other apps, or as a card in a chat. */
export interface ShareInfo {
  title?: string
  summary?: string
  imageUrl?: string
  /** Older name of `imageUrl`. */
  imgUrl?: string
  /** Web page of the content. */
  href?: string
  /** Older name of `href`. */
  link?: string

  /** Page in the app, with its query. */
  cardLink?: string
  /** Kind of the content, as cards name it. */
  type?: string
  cardDesc?: string
  authorName?: string
  authorAvatar?: string
  /** Line below the author's name, such as "策展人 · 上海". */
  authorDesc?: string
  /** 7: a contact card, which needs `cardName` and `contactUserId`. */
  msgType?: number | string
  cardName?: string
  contactUserId?: number | string
}

export type ShareTarget = 'wx_friend' | 'wx_moment' | 'qq' | 'qzone'

type App = 'weixin' | 'qq'

const APP_NAMES: Record<App, string> = { weixin: '微信', qq: 'QQ' }

const TARGETS: Record<ShareTarget, { app: App; name: string; log: string }> = {
  wx_friend: { app: 'weixin', name: '微信', log: '微信好友' },
  wx_moment: { app: 'weixin', name: '朋友圈', log: '朋友圈' },
  qq: { app: 'qq', name: 'QQ', log: 'QQ' },
  qzone: { app: 'qq', name: 'QQ空间', log: 'QQ空间' },
}

const LONG_TOAST = { duration: 3000 }

/** Also true if the check fails: then sharing shows the error. */
export function isShareAppInstalled(app: App): boolean {
  try {
    return otherApps.isInstalled(app)
  } catch {
    return true
  }
}

/** Fills in what the share targets need. A plain text becomes the title. */
export function normalizeShareInfo(info: ShareInfo | string): ShareInfo & otherApps.SharedLink {
  const given = typeof info === 'string' ? { title: info } : info
  const title = given.title || given.summary || '分享自柏舟集'
  return {
    ...given,
    title,
    summary: given.summary || title,
    imageUrl: resolveMediaUrl(given.imageUrl || given.imgUrl, DEFAULT_SHARE_THUMB),
    href: given.href || given.link || '',
  }
}

/** Copies a link, and resolves with whether that worked. With `isQuiet`, only errors show a toast. */
export async function copyShareLink(link: string, isQuiet = false): Promise<boolean> {
  if (!link) {
    dialogs.toast('链接为空')
    return false
  }
  try {
    await device.copyText(link)
    if (!isQuiet) dialogs.toast('链接已复制')
    return true
  } catch {
    dialogs.toast('复制失败')
    return false
  }
}

export async function copyLinkWhenNotInstalled(info: ShareInfo | string, appName: string): Promise<void> {
  const { href } = normalizeShareInfo(info)
  await copyInstead(href, `未安装${appName}`, `未安装${appName}，无法分享`)
}

/** Shares content with another app. If that fails, its link is copied instead. Never rejects. */
export async function shareTo(target: string, info: ShareInfo | string): Promise<void> {
  if (!Object.hasOwn(TARGETS, target)) return dialogs.toast('不支持的分享平台')

  const { app, name, log } = TARGETS[target as ShareTarget]
  if (!isShareAppInstalled(app)) return copyLinkWhenNotInstalled(info, APP_NAMES[app])

  const content = normalizeShareInfo(info)
  try {
    await otherApps.share(target === 'qzone' ? 'qq' : (target as 'wx_friend' | 'wx_moment' | 'qq'), content)
  } catch (error) {
    logger.warn(`${log}分享失败:`, JSON.stringify(error))
    const failure = `${target === 'wx_moment' ? APP_NAMES.weixin : name}分享失败`
    await copyInstead(content.href, `${name}分享失败`, failure)
  }
}

async function copyInstead(link: string, reason: string, withoutLink: string): Promise<void> {
  if (!link) dialogs.toast(withoutLink, LONG_TOAST)
  else if (await copyShareLink(link, true)) dialogs.toast(`${reason}，链接已复制`, LONG_TOAST)
}
