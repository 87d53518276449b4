import type { RenzhengStatus } from '@/api/renzheng'
import type { PageUrl } from '@/platform/navigation'
import { VERIFICATION } from '#shared/states'

export const OVERVIEW_PAGE: PageUrl = '/pages/renzheng/renzheng'

export const BADGE_LINE = '完成认证即可在主页添加官方标识~'

/** Texts by status. An unknown status has the text of 0. */
type Texts = Partial<Record<number, string>> & { 0: string }

export interface VerificationKind {
  field: keyof RenzhengStatus
  title: string
  line: string
  /** Icon at the corner of the avatar. */
  icon: string
  states: Texts
  /** Message above the content, by status. */
  banners: Partial<Record<number, string>>
  /** Whether the button is dimmed if it has no effect. */
  dimsButton: boolean
  next: PageUrl
}

const { none, inReview, verified, rejected } = VERIFICATION

export const textOf = (texts: Texts, state: number): string => texts[state] ?? texts[none]

/** Texts of the button to apply, and of the tags in the overview. */
export const APPLY_TEXTS: Texts = {
  [none]: '去认证',
  [inReview]: '审核中',
  [verified]: '已认证',
  [rejected]: '未通过，重新认证',
}

export const blocksApplication = (state: number): boolean => state === inReview || state === verified

export const KINDS = {
  person: {
    field: 'renzhengGr',
    title: '个人认证',
    line: BADGE_LINE,
    icon: '/static/img/renzheng_geren02.png',
    states: { [none]: '未认证', [inReview]: '审核中', [verified]: '已实名认证', [rejected]: '认证未通过' },
    banners: {},
    dimsButton: true,
    next: '/pages/renzheng/geren1',
  },
  enterprise: {
    field: 'renzhengQy',
    title: '企业认证',
    line: '完成认证即可在主页添加官方标识，也可以在柏舟号发布商品、展会等',
    icon: '/static/img/zhanico.png',
    states: { [none]: '未认证', [inReview]: '审核中', [verified]: '已认证企业', [rejected]: '认证未通过' },
    banners: { [inReview]: '您的企业认证信息正在审核中，请耐心等待~', [verified]: '您已完成企业认证' },
    dimsButton: true,
    next: '/pages/renzheng/qiye1',
  },
  role: {
    field: 'renzhengJs',
    title: '角色认证',
    line: BADGE_LINE,
    icon: '/static/img/juese01.png',
    states: { [none]: '未认证', [verified]: '已认证角色' },
    banners: {},
    dimsButton: false,
    next: '/pages/renzheng/juese1',
  },
} satisfies Record<string, VerificationKind>
