/*
 * Turns a possibly partial profile into labelled rows, and verification states into one line of
 * text. Each table entry pairs a label with a reader function and an editor URL. `rowsOf` binds a
 * table and returns a function, so callers pass only the fields known so far and whether the
 * profile is complete.
 */
import type { ProfileRecord } from '@/api/mine'
import type { RenzhengStatus } from '@/api/renzheng'
import type { PageUrl } from '@/platform/navigation'
import { UNKNOWN_STATE, VERIFICATION } from '#shared/states'

/** A row of the profile, which opens its editor. */
export interface ProfileRow {
  label: string
  value: string
  url: PageUrl
}

type Known = Partial<ProfileRecord>
/**
 * The optional fourth element replaces the default text for an empty field.
 */
type Field = [label: string, value: (known: Known) => string | undefined, url: PageUrl, unset?: string]

const CARD: Field[] = [
  ['昵称', ({ nickname }) => nickname, '/pages/mine/edit_nicheng'],
  ['居住城市', ({ city }) => city, '/pages/mine/edit_city'],
  ['职业', ({ profession }) => profession, '/pages/mine/edit_zhiye'],
  ['行业信息', ({ business1, business1Name }) => business1 || business1Name, '/pages/mine/edit_hangye'],
  ['公司', ({ company }) => company, '/pages/mine/edit_gongsi', '请输入你的公司'],
  ['邮箱', ({ email }) => email, '/pages/mine/edit_youxiang'],
]

/**
 * A birthday that starts with "0000" reads as empty, so it gets the unset text once the profile is
 * whole.
 */
const FACTS: Field[] = [
  ['性别', ({ genderName }) => genderName, '/pages/mine/edit_xingbie', '不公开'],
  ['生日', ({ birthday }) => (birthday?.startsWith('0000') ? '' : birthday), '/pages/mine/edit_shengri'],
  ['id', ({ username }) => username, '/pages/mine/edit_id'],
]

/** Empty fields only show "未设置" after the whole profile has loaded. */
const rowsOf =
  (fields: Field[]) =>
  (known: Known, isWhole: boolean): ProfileRow[] =>
    fields.map(([label, read, url, unset = '未设置']) => ({
      label,
      value: read(known) || (isWhole ? unset : ''),
      url,
    }))

export const profileRows = { card: rowsOf(CARD), facts: rowsOf(FACTS) }

/** Names the user's completed verifications; empty until they are known. */
export function verificationText({ renzhengGr, renzhengQy, renzhengJs }: RenzhengStatus): string {
  // Only this state decides whether the result is still unknown.
  if (renzhengGr === UNKNOWN_STATE) return ''
  const held = [
    renzhengGr === VERIFICATION.verified && '已实名认证',
    renzhengQy === VERIFICATION.verified && '企业已认证',
    renzhengJs === VERIFICATION.verified && '角色已认证',
  ]
  // Unmet conditions leave `false`, which the filter drops. With the first and third verified, the
  // result is "已实名认证、角色已认证".
  return held.filter(Boolean).join('、') || '暂未认证'
}
