import { exhibitionApi } from '@/api/exhibition'
import type { Id } from '@/api/records'
import { checkVisibility, stateFromError } from '@/components/detailState/states'
import { decodeEntities } from '#shared/htmlEntities'
import { htmlToParagraphs, stripTags } from '#shared/htmlText'
import { MAP_ICON } from '@/utils/pictures'
import { currentUserId } from '@/utils/login/session'
import { picturesOf, type PostRecord } from './record'

/** The exhibition that a post links to, as its card shows it. */
export interface LinkedExhibition {
  id: Id
  name: string
  img: string
  desc: string
  address: string
}

export interface ExhibitionAvailability {
  /** Empty if the exhibition can be opened. */
  state: '' | 'deleted' | 'permission'
  msg: string
}

const AVAILABLE: ExhibitionAvailability = { state: '', msg: '' }
const DELETED: ExhibitionAvailability = { state: 'deleted', msg: '' }

/** Exhibitions that a user can open, as "id_userId". Others are checked again, because that may change. */
const tipAvailabilityCache = new Set<string>()

export function parseTipInfo(post: PostRecord): LinkedExhibition | null {
  if (!post.tiplordid) return null
  return {
    id: post.tiplordid,
    name: post.tipname || post.tiptitle || '',
    img: picturesOf(post.tipimg)[0] ?? MAP_ICON,
    desc: normalizeTipDesc(post.tipdesc || post.tipothername || ''),
    address: post.tipaddress || '',
  }
}

/** Converts HTML to the card's single line of text. */
function normalizeTipDesc(html: string): string {
  return decodeEntities(stripTags(html, ' ')).replace(/\s+/g, ' ').trim()
}

/** The original of a repost, as data for the card of a linked exhibition. */
export function repostedOriginal(post: PostRecord, relayId: Id): LinkedExhibition {
  const show = post.startdatastj ?? {}
  return {
    id: post.tiplordid || post.lordid || relayId,
    name: post.title || show.showname || show.name || '展会',
    img: picturesOf(post.imgs)[0] ?? (post.imgurl || MAP_ICON),
    desc: post.othername || post.summary || htmlToParagraphs(post.content).join(' '),
    address: show.address || show.addr || '',
  }
}

/** Tells whether the user can open the exhibition; null if the check failed. */
export async function checkTipExhibition(
  { id, name }: LinkedExhibition,
  isPreview: boolean,
): Promise<ExhibitionAvailability | null> {
  if (!name) return DELETED

  const key = `${id}_${currentUserId()}`
  if (tipAvailabilityCache.has(key)) return AVAILABLE

  const availability = await fetchAvailability(id, isPreview)
  if (availability === AVAILABLE && !isPreview) tipAvailabilityCache.add(key)
  return availability
}

async function fetchAvailability(id: Id, isPreview: boolean): Promise<ExhibitionAvailability | null> {
  try {
    const { data } = await exhibitionApi.getDetail(id, false, { silent: true })
    if (!data?.lordid && !data?.title) return DELETED

    const check = checkVisibility(data, { isPreview })
    return check.blocked ? { state: 'permission', msg: check.desc } : AVAILABLE
  } catch (error) {
    return ['deleted', 'offline'].includes(stateFromError(error)) ? DELETED : null
  }
}
