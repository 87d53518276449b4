import type { RenzhengStatus } from '@/api/renzheng'
import type { PageUrl } from '@/platform/navigation'
import { VERIFICATION } from '#shared/states'

/** The page from which every way of being verified sets out, and to which it comes back. */
export const HUB: PageUrl = '/pages/renzheng/renzheng'

export const BADGE_LINE = '完成认证即可在主页添加官方标识~'

/** By state; the first holds for a state that nobody knows. */
type Texts = Partial<Record<number, string>> & { 0: string }

export interface VerificationKind {
  field: keyof RenzhengStatus
  title: string
  line: string
  /** Of the large badge beside the state. */
  icon: string
  states: Texts
  /** Said above everything else. */
  banners: Partial<Record<number, string>>
  /** Its button looks as if it did nothing when it does nothing. */
  dims: boolean
  next: PageUrl
}

const { none, inReview, verified, rejected } = VERIFICATION

export const textOf = (texts: Texts, state: number): string => texts[state] ?? texts[none]

/** Of buttons that lead to an application, and of tags. */
export const APPLY_TEXTS: Texts = {
  [none]: '去认证',
  [inReview]: '审核中',
  [verified]: '已认证',
  [rejected]: '未通过，重新认证',
}

/** Nobody applies twice. */
export const isHeld = (state: number): boolean => state === inReview || state === verified

export const KINDS = {
  person: {
    field: 'renzhengGr',
    title: '个人认证',
    line: BADGE_LINE,
    icon: '/static/img/renzheng_geren02.png',
    states: { [none]: '未认证', [inReview]: '审核中', [verified]: '已实名认证', [rejected]: '认证未通过' },
    banners: {},
    dims: true,
    next: '/pages/renzheng/geren1',
  },
  enterprise: {
    field: 'renzhengQy',
    title: '企业认证',
    line: '完成认证即可在主页添加官方标识，也可以在柏舟号发布商品、展会等',
    icon: '/static/img/zhanico.png',
    states: { [none]: '未认证', [inReview]: '审核中', [verified]: '已认证企业', [rejected]: '认证未通过' },
    banners: { [inReview]: '您的企业认证信息正在审核中，请耐心等待~', [verified]: '您已完成企业认证' },
    dims: true,
    next: '/pages/renzheng/qiye1',
  },
  role: {
    field: 'renzhengJs',
    title: '角色认证',
    line: BADGE_LINE,
    icon: '/static/img/juese01.png',
    states: { [none]: '未认证', [verified]: '已认证角色' },
    banners: {},
    dims: false,
    next: '/pages/renzheng/juese1',
  },
} satisfies Record<string, VerificationKind>
