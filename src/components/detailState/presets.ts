/** Icons and texts of the detail states. The rules that choose a state are in `states.ts`. */

/** Reason why a page can't show its content. */
export type DetailStateType =
  | 'deleted'
  | 'offline'
  | 'private'
  | 'permission'
  | 'login'
  | 'error'
  | 'network'
  | 'invalid'
  | 'left'
  | 'suspended'
  | 'nobody'

/** Icon and texts of a state. An empty button text hides the button. */
export interface DetailStateContent {
  icon: string
  title: string
  /**
   * An empty override doesn't hide this text: the preset's one is shown.
   */
  desc: string
  /**
   * Only a label: `detailStateMixin` chooses the action by the state's type, so a page that
   * overrides the text keeps the action.
   */
  primaryText: string
  secondaryText: string
}

/**
 * Also the result of the codes 404 and 410, unless the message says that the user is absent.
 */
export const DETAIL_STATE_DELETED = 'deleted'
/**
 * Applies to authors too, unlike `private`, which mostly spares them.
 */
export const DETAIL_STATE_OFFLINE = 'offline'
export const DETAIL_STATE_PRIVATE = 'private'
/**
 * For viewers who are signed in but not in the audience, and for code 403.
 */
export const DETAIL_STATE_PERMISSION = 'permission'
/**
 * Also the fallback for guests when an error fits no rule and the network didn't fail.
 */
export const DETAIL_STATE_LOGIN = 'login'
/**
 * Its primary button calls the page's `reloadForOfflineRetry`, or goes back if there is none.
 */
export const DETAIL_STATE_ERROR = 'error'
/**
 * The one preset with a single button, which leads to the home page.
 */
export const DETAIL_STATE_INVALID = 'invalid'

/**
 * The `Record` type demands an entry for each state, so a new `DetailStateType` doesn't compile
 * until its texts are here. `Readonly` protects only the outer object, not the fields of a preset.
 */
export const DETAIL_STATE_PRESETS: Readonly<Record<DetailStateType, DetailStateContent>> = {
  deleted: {
    icon: '/static/img/ico_state_deleted.svg',
    title: '内容不存在或已被删除',
    desc: '该内容可能已被作者删除，看看其他内容吧',
    primaryText: '返回',
    secondaryText: '去首页',
  },
  offline: {
    icon: '/static/img/ico_state_offline.svg',
    title: '内容已下架',
    desc: '该内容已下架，暂时无法查看，看看其他内容吧',
    primaryText: '返回',
    secondaryText: '去首页',
  },
  private: {
    icon: '/static/img/ico_state_lock.svg',
    title: '内容暂未公开',
    desc: '该内容尚未公开，仅作者本人可以查看',
    primaryText: '返回',
    secondaryText: '去首页',
  },
  permission: {
    icon: '/static/img/ico_state_lock.svg',
    title: '无权查看该内容',
    desc: '作者设置了可见范围，你没有查看权限',
    primaryText: '返回',
    secondaryText: '去首页',
  },
  login: {
    icon: '/static/img/ico_state_lock.svg',
    title: '登录后查看',
    desc: '登录账号后即可查看该内容详情',
    primaryText: '去登录',
    secondaryText: '返回',
  },
  error: {
    icon: '/static/img/ico_state_error.svg',
    title: '加载失败',
    desc: '服务暂时不可用，请稍后重试',
    primaryText: '重新加载',
    secondaryText: '返回',
  },
  network: {
    icon: '/static/img/ico_state_network.svg',
    title: '当前网络不可用',
    desc: '请检查本地网络设置后重试',
    primaryText: '设置网络',
    secondaryText: '重新加载',
  },
  invalid: {
    icon: '/static/img/ico_state_error.svg',
    title: '页面参数有误',
    desc: '链接不完整或已失效，请从列表重新进入',
    primaryText: '返回首页',
    secondaryText: '',
  },
  left: {
    icon: '/static/img/ico_state_deleted.svg',
    title: '该用户已注销',
    desc: 'TA的主页和名片已不再展示',
    primaryText: '返回',
    secondaryText: '去首页',
  },
  suspended: {
    icon: '/static/img/ico_state_deleted.svg',
    title: '该用户已停用',
    desc: '账号已被平台停用，暂时无法查看TA的内容',
    primaryText: '返回',
    secondaryText: '去首页',
  },
  nobody: {
    icon: '/static/img/ico_state_deleted.svg',
    title: '没有这个用户',
    desc: '链接可能不完整，请从列表重新进入',
    primaryText: '返回',
    secondaryText: '去首页',
  },
}
