/*
 * Collects the texts, picture and links for sharing an exhibition, together with its organiser's
 * name and avatar.
 */
import { resolveAvatar } from '@/utils/media/avatar'
import { exhibitionUrl } from '@/utils/page/open'
import type { ShareInfo } from '@/utils/sharer'
import { contentShareLink } from '@/utils/sharer/links'
import type { Organiser } from './record'

export function exhibitionShareInfo(
  id: number,
  title: string,
  picture = '',
  { nickname = '', avatar, imgurl, usertitle, location }: Organiser,
): ShareInfo {
  // Only `title` has a fallback; `summary` stays empty without one. With just a location,
  // `authorDesc` has no separator.
  return {
    title: title || '展会详情',
    summary: title,
    imageUrl: picture,
    href: contentShareLink('show', id),
    cardLink: exhibitionUrl(id),
    type: 'exhibition',
    authorName: nickname,
    authorAvatar: resolveAvatar(avatar, imgurl),
    authorDesc: [usertitle, location].filter(Boolean).join(' · '),
  }
}
