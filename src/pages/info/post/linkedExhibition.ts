import { exhibitionApi } from '@/api/exhibition'
import type { Id } from '@/api/records'
import { checkVisibility, stateFromError } from '@/components/detailState/states'
import { decodeEntities } from '#shared/htmlEntities'
import { htmlToParagraphs, stripTags } from '#shared/htmlText'
import { MAP_ICON } from '@/utils/pictures'
import { currentUserId } from '@/utils/login/session'
import { picturesOf, type PostRecord } from './record'

/** The exhibition that a post points to, as its card shows it. */
export interface TipExhibition {
  id: Id
  name: string
  img: string
  desc: string
  address: string
}

export interface TipAvailability {
  /** Empty: the exhibition can be opened. */
  state: '' | 'deleted' | 'permission'
  msg: string
}

const AVAILABLE: TipAvailability = { state: '', msg: '' }
const DELETED: TipAvailability = { state: 'deleted', msg: '' }

/** What was open to whom in this run of the app. Everything else may have changed since. */
const tipAvailabilityCache = new Set<string>()

/** Null for a post without a linked exhibition. */
export function parseTipInfo(post: PostRecord): TipExhibition | null {
  if (!post.tiplordid) return null
  return {
    id: post.tiplordid,
    name: post.tipname || post.tiptitle || '',
    img: picturesOf(post.tipimg)[0] ?? MAP_ICON,
    desc: normalizeTipDesc(post.tipdesc || post.tipothername || ''),
    address: post.tipaddress || '',
  }
}

/** The card has one line for what may be HTML. */
function normalizeTipDesc(html: string): string {
  return decodeEntities(stripTags(html, ' ')).replace(/\s+/g, ' ').trim()
}

/** The card of a post that another post passes on. */
export function relayedTip(post: PostRecord, relayId: Id): TipExhibition {
  const show = post.startdatastj ?? {}
  return {
    id: post.tiplordid || post.lordid || relayId,
    name: post.title || show.showname || show.name || '展会',
    img: picturesOf(post.imgs)[0] ?? (post.imgurl || MAP_ICON),
    desc: post.othername || post.summary || htmlToParagraphs(post.content).join(' '),
    address: show.address || show.addr || '',
  }
}

/** Whether the viewer can open the exhibition; null when that could not be found out. */
export async function checkTipExhibition(
  { id, name }: TipExhibition,
  isPreview: boolean,
): Promise<TipAvailability | null> {
  if (!name) return DELETED

  const key = `${id}_${currentUserId()}`
  if (tipAvailabilityCache.has(key)) return AVAILABLE

  const availability = await fetchAvailability(id, isPreview)
  if (availability === AVAILABLE) tipAvailabilityCache.add(key)
  return availability
}

async function fetchAvailability(id: Id, isPreview: boolean): Promise<TipAvailability | null> {
  try {
    const { data } = await exhibitionApi.getDetail(id, false, { silent: true })
    if (!data?.lordid && !data?.title) return DELETED

    const check = checkVisibility(data, { isPreview })
    return check.blocked ? { state: 'permission', msg: check.desc } : AVAILABLE
  } catch (error) {
    return ['deleted', 'offline'].includes(stateFromError(error)) ? DELETED : null
  }
}
