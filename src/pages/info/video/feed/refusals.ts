import type { DetailStateType } from '@/components/detailState/presets'
import { checkVisibility, stateFromError } from '@/components/detailState/states'
import { isLoggedIn } from '@/utils/login/session'
import type { VideoDetail } from './videoDetail'

interface Refusal {
  type: DetailStateType
  desc: string
}

const GONE: DetailStateType[] = ['deleted', 'offline', 'private', 'permission']

/** Reason why the user can't see a video; null if they can. */
export function refusalOf(video: VideoDetail | null, isPreview: boolean): Refusal | null {
  const check = video && checkVisibility(video.post, { isPreview })
  if (check?.blocked) return check
  return video?.videoUrl ? null : { type: 'deleted', desc: '内容不存在或已被删除' }
}

/** The server's message if a video is gone or hidden from the user; empty for errors worth a retry. */
export function goneText(error: unknown): string {
  const isGone = GONE.includes(stateFromError(error, { isLoggedIn: isLoggedIn() }))
  return isGone ? (error as Error).message : ''
}
