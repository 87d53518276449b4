/** Asked before an activity is taken offline: the server cancels it if it is still offline at its start. */
export const OFFLINE_QUESTION =
  '确定要下架该活动吗？下架期间，已报名的人可以退票；到开始时间仍未上架，活动将自动取消。'
