/*
 * Turns a post into the data for sharing it, with fallbacks for fields that the record may lack.
 */
import type { Id } from '@/api/records'
import type { ShareInfo } from '@/utils/sharer'
import { contentShareLink } from '@/utils/sharer/links'
import { authorAvatarOf, authorLine, type PostRecord } from './record'

export function postShareInfo(
  post: PostRecord,
  { route, shareType, shareTitle }: { route: string; shareType: string; shareTitle: string },
  lordId: Id,
  picture = '',
): ShareInfo {
  // Without a title, `shareTitle` stands in for the title only; the summary stays empty.
  const { title = '', addname, username } = post
  return {
    title: title || shareTitle,
    summary: title,
    imageUrl: picture,
    href: contentShareLink('txt', lordId),
    cardLink: `${route}?id=${lordId}`,
    type: shareType,
    authorName: addname || username || '',
    authorAvatar: authorAvatarOf(post),
    authorDesc: authorLine(post),
  }
}
