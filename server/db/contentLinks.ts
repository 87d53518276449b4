import { KIND, type Kind } from '#shared/kinds'

/** The app's page of each kind of content. */
export const CONTENT_PAGES: Record<Kind, string> = {
  [KIND.question]: '/pages/info/wenda',
  [KIND.exhibition]: '/pages/info/zhan',
  [KIND.groupTour]: '/pages/durad/pro_groupinfo',
  [KIND.visa]: '/pages/durad/pro_visainfo',
  [KIND.picturePost]: '/pages/info/info',
  [KIND.video]: '/pages/info/video',
  [KIND.activity]: '/pages/durad/activeinfo',
}

const LINKED = new RegExp(
  `(?:^|\\|)(?:${Object.values(CONTENT_PAGES).join('|')})\\?id=(\\d+)|\\|(\\d+)\\|exhibition$`,
)

/** Id of the content behind a link or a share card ("title|link|record" or "title|id|exhibition"). */
export function linkedId(text: string | null): number | null {
  const [, inLink, bare] = LINKED.exec(text ?? '') ?? []
  return Number(inLink ?? bare) || null
}
