/** Terms of activities that have none of their own. */
export const DEFAULT_CANCEL_POLICY = [
  '1. 活动开始前 7 天（含）以上取消，全额退款；',
  '2. 活动开始前 3-7 天取消，扣除 30% 手续费；',
  '3. 活动开始前 3 天内不支持退款，可转让名额。',
].join('\n')

export const DEFAULT_DISCLAIMER = [
  '1. 用户应如实填写报名信息，因信息错误导致的后果由报名人自行承担；',
  '2. 平台仅提供信息展示与报名通道，活动组织、安全保障等由主办方负责；',
  '3. 报名即视为同意以上条款。',
].join('\n')
