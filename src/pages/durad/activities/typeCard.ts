import type { ActivityCategory } from '@/api/activity'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'

/** Default pictures, by the position of the type in the list. */
const BACKGROUNDS = ['active11', 'active22', 'active3', 'active4', 'active5', 'active6', 'active6'].map(
  (name) => `/static/img/${name}.png`,
)

export interface TypeCard {
  id: number
  name: string
  viewerCount: number
  bgImage: string
  /** Replaces a picture that is missing or fails to load. */
  fallback: string
  hot: boolean
}

export function typeCard(
  { id, name, viewerCount, icon }: Partial<ActivityCategory>,
  index: number,
): TypeCard {
  const fallback = BACKGROUNDS[index % BACKGROUNDS.length]
  return {
    id: id || index + 1,
    name: name ?? '',
    viewerCount: viewerCount ?? 0,
    bgImage: resolveMediaUrl(icon, fallback),
    fallback,
    hot: index === 0,
  }
}
