/*
 * Turns two tables, one of pages and one of layers, into the route list that navigation works
 * with. Rows of both pass through `toRecord`, which joins path, title and settings with a `load`
 * function, so no page is loaded while the list is built. The path literals of the page table also
 * feed the navigation types, so a new row widens those at the same time. `load` and
 * `prefetchPages` both reach the page components through the lazily imported `pageFiles`, except
 * for the home page, which is imported right here.
 */
import HomePage from './pages/index/index.vue'
import type { LayerPlace, PageSettings, RouteRecord } from '@/platform/navigation'

/**
 * Both video pages hold this same object, so an edit here moves the strip on both. With `left` and
 * `right` at 0 it spans the full width, and it covers the band from 49 to 79 (49 + 30) above the
 * bottom edge. Its path must also stand in the `layers` table, once for each page that uses it.
 */
const PROGRESS_STRIP: LayerPlace = {
  id: 'videoProgressStrip',
  path: 'pages/info/video_progress_strip',
  left: 0,
  right: 0,
  bottom: 49,
  height: 30,
}

/**
 * Differs from `IOS_VIDEO` in two ways: it sets the status bar itself, in the page's background
 * colour, and it has the strip as its only layer. The row that uses it comes before the iOS row,
 * so its strip is the first entry in the `layers` table. The route test compares the two in order,
 * so swapping the rows means reordering that table too.
 */
const ANDROID_VIDEO: PageSettings = {
  pageScroll: false,
  rotates: true,
  background: '#0D0D14',
  statusBar: { background: '#0D0D14', style: 'light' },
  whiteTitle: true,
  layers: [PROGRESS_STRIP],
}

/**
 * The layers must not cover each other. The top one takes 0 to 108, and the swipe layer starts at
 * 108, stops 200 above the bottom and leaves 60 free at the right edge. On a page 800 high, the
 * swipe layer reaches from 108 to 600 and the strip from 721 to 751, so 121 stay free between
 * them. The order of this list has to match the last three entries of the `layers` table.
 */
const IOS_VIDEO: PageSettings = {
  pageScroll: false,
  rotates: true,
  background: '#0D0D14',
  whiteTitle: true,
  layers: [
    { id: 'videoTopHit', path: 'pages/info/video_top_hit', left: 0, right: 0, top: 0, height: 108 },
    { id: 'videoSwipe', path: 'pages/info/video_swipe', left: 0, right: 60, top: 108, bottom: 200 },
    PROGRESS_STRIP,
  ],
}

/**
 * The type parameter keeps the path as a literal instead of a plain string. `settings` is
 * optional, so a row of two elements is complete. `toRecord` takes the wider `Row<string>`, which
 * lets layer rows through as well.
 */
type Row<Path extends string> = [path: Path, title: string, settings?: PageSettings]

/** Infers each path as a literal type, for `PageUrl`. */
const definePages = <const Path extends string>(table: Row<Path>[]): Row<Path>[] => table

/** Path, window title, and settings that differ from the defaults. */
const pages = definePages([
  ['pages/guide/launch', '', { isEntry: true, opensByLink: false }],
  ['pages/guide/guide1', '欢迎来到柏舟集', { pageScroll: false, opensByLink: false }],
  ['pages/privacy/consent', '隐私保护指引', { pageScroll: false, opensByLink: false }],
  ['pages/privacy/manage', '隐私授权管理', { pageScroll: false }],
  ['pages/update/force-update', '版本更新', { animation: 'fade-in', opensByLink: false }],
  ['pages/index/index', '柏舟集', { animation: 'none', opensByLink: false }],
  ['pages/guide/guide2', '欢迎来到柏舟集', { pageScroll: false, opensByLink: false }],
  ['pages/guide/guide3', '欢迎来到柏舟集', { pageScroll: false, opensByLink: false }],
  ['pages/guide/guide4', '欢迎来到柏舟集', { pageScroll: false, opensByLink: false }],
  ['pages/index/index_tuwen', '图文', { animation: 'none' }],
  ['pages/index/index_video', '视频', { animation: 'none' }],
  ['pages/index/index_huati', '话题', { animation: 'none' }],
  ['pages/index/index_huati_list', '话题热榜', { animation: 'none', whiteTitle: true }],
  ['pages/index/index_huati_info', '话题', { animation: 'none', whiteTitle: true }],
  ['pages/index/index_wenda', '问答', { animation: 'none' }],
  ['pages/index/nearby', '附近'],
  ['pages/index/nearby_huati', '附近话题'],
  ['pages/index/nearby_huodong', '附近活动'],
  ['pages/index/nearby_zhan', '附近展会'],
  ['pages/index/follow', '关注'],
  ['pages/index/search', '搜索'],
  ['pages/index/search_list', '搜索结果'],
  ['pages/index/jubao', '举报'],
  ['pages/info/info', '图文详情'],
  ['pages/info/wenda', '问答详情'],
  ['pages/info/zhan', '展会详情', { whiteTitle: true }],
  ['pages/info/video', '视频详情', { background: '#0D0D14' }],
  ['pages/info/video_android', '视频详情', ANDROID_VIDEO],
  ['pages/info/video_ios', '视频详情', IOS_VIDEO],
  ['pages/login/qrconfirm', 'PC端登录确认', { animation: 'slide-in-bottom', opensByLink: false }],
  ['pages/login/login', '登录', { pageScroll: false }],
  ['pages/login/logincode', '登录', { pageScroll: false }],
  ['pages/durad/zhan', '推荐展会', { animation: 'none', reachBottomPx: 150 }],
  ['pages/durad/zhan_all', '筛选展会', { animation: 'none', reachBottomPx: 150 }],
  ['pages/durad/zhan_today', '今日展会', { animation: 'none', reachBottomPx: 150 }],
  ['pages/durad/zhan_city', '同城展会', { animation: 'none' }],
  ['pages/durad/zhan_diqu', '按地区看展会'],
  ['pages/durad/zhan_shijian', '按时间看展会'],
  ['pages/durad/zhan_hangye', '按行业看展会'],
  ['pages/durad/zhan_list', '展会排行榜', { whiteTitle: true }],
  ['pages/durad/pro', '展会服务'],
  ['pages/durad/pro_visa', '签证服务'],
  ['pages/durad/pro_visainfo', '签证详情', { whiteTitle: true }],
  ['pages/durad/pro_visa_sku', '规格选择'],
  ['pages/durad/pro_visa_buy', '订单确认', { keyboardResizes: true }],
  ['pages/durad/pro_group', '展团'],
  ['pages/durad/pro_groupinfo', '展团详情', { whiteTitle: true }],
  ['pages/durad/pro_group_sku', '规格选择'],
  ['pages/durad/pro_group_buy', '订单确认', { keyboardResizes: true }],
  ['pages/durad/active', '活动'],
  ['pages/durad/active_type', '活动类型'],
  ['pages/durad/active_typelist', '活动列表', { whiteTitle: true }],
  ['pages/durad/active_dazi', '去见'],
  ['pages/durad/activeinfo', '活动详情', { whiteTitle: true }],
  ['pages/durad/active_buy', '活动报名'],
  ['pages/messages/messages', '消息'],
  ['pages/messages/card', '名片交换请求'],
  ['pages/messages/set', '聊天设置'],
  ['pages/messages/search', '查找聊天记录'],
  ['pages/messages/info', '私信'],
  ['pages/messages/messages_new', '新增关注'],
  ['pages/messages/messages_notice', '消息通知'],
  ['pages/messages/messages_pinglun', '评论和@'],
  ['pages/messages/messages_zan', '赞和收藏'],
  ['pages/messages/group_chat', '群聊'],
  ['pages/messages/group_set', '群聊设置'],
  ['pages/messages/tongxunlv_search', '搜索联系人'],
  ['pages/messages/tongxunlv', '好友'],
  ['pages/messages/tongxunlv_dai', '待成为好友'],
  ['pages/messages/tongxunlv_fensi', '粉丝'],
  ['pages/messages/tongxunlv_guanzhu', '关注'],
  ['pages/messages/forward', '转发给', { pageScroll: false }],
  ['pages/mine/mine', '我的主页', { pageScroll: false, whiteTitle: true }],
  ['pages/mine/ewm', '我的二维码', { pageScroll: false }],
  ['pages/mine/mine_zhan', '我的展会', { whiteTitle: true }],
  ['pages/mine/mine_pro', '我的商品', { whiteTitle: true }],
  ['pages/mine/mine_ziliao', '我的资料', { whiteTitle: true }],
  ['pages/mine/mine_active', '我的行迹', { whiteTitle: true }],
  ['pages/mine/mine_active_edit', '编辑行迹'],
  ['pages/mine/piaojia', '我的票夹'],
  ['pages/mine/piaojiainfo', '票夹信息'],
  ['pages/mine/more', '更多'],
  ['pages/mine/zhuxiao', '注销账号'],
  ['pages/mine/scan_native', '扫一扫', { native: true, whiteTitle: true }],
  ['pages/mine/edit', '编辑资料'],
  ['pages/mine/edit_biaoqian', '我的标签'],
  ['pages/mine/edit_id', '我的ID'],
  ['pages/mine/edit_city', '我的居住城市'],
  ['pages/mine/edit_fengmian', '主页封面', { background: '#0D0D14', whiteTitle: true }],
  ['pages/mine/edit_hangye', '我的行业'],
  ['pages/mine/edit_gongsi', '我的公司'],
  ['pages/mine/edit_youxiang', '我的邮箱'],
  ['pages/mine/edit_hangye_sel', '选择行业'],
  ['pages/mine/edit_city_sel', '选择城市'],
  ['pages/mine/edit_zhiye', '我的职业'],
  ['pages/mine/edit_zhiye_sel', '选择职业'],
  ['pages/mine/edit_jianjie', '我的简介'],
  ['pages/mine/edit_nicheng', '我的昵称'],
  ['pages/mine/edit_shengri', '我的生日'],
  ['pages/mine/edit_touxiang', '我的头像', { background: '#0D0D14', whiteTitle: true }],
  ['pages/mine/edit_touxiang_sel', '选择照片', { background: '#0D0D14', whiteTitle: true }],
  ['pages/mine/edit_xingbie', '我的性别'],
  ['pages/post/post', '发布'],
  ['pages/post/card_yu', '名片雨', { background: '#170C7E', whiteTitle: true }],
  ['pages/post/card_yu_pipei', '名片匹配', { background: '#170C7E', whiteTitle: true }],
  ['pages/post/card_yu_pipei_sucess', '匹配成功', { background: '#170C7E', whiteTitle: true }],
  ['pages/post/card_yu_pipei_log', '匹配记录', { background: '#170C7E', whiteTitle: true }],
  [
    'pages/post/card_yu_mingpian_user',
    '用户名片',
    { pageScroll: false, background: '#170C7E', whiteTitle: true },
  ],
  ['pages/post/card_yu_mingpian', '我的名片', { pageScroll: false, background: '#170C7E', whiteTitle: true }],
  ['pages/post/card_yu_erweima', '我的名片二维码', { background: '#170C7E', whiteTitle: true }],
  ['pages/post/card_yu_set', '匹配设置'],
  ['pages/post/card_yu_set_custom', '名片可见范围'],
  ['pages/post/card_yu_send', '已发送的名片'],
  ['pages/post/post_group', '发布展团', { keyboardResizes: true }],
  ['pages/post/post_visa', '发布签证', { keyboardResizes: true }],
  ['pages/post/post_wenda', '发布问答', { keyboardResizes: true }],
  ['pages/post/post_wenda1', '发布问答', { keyboardResizes: true }],
  ['pages/post/post_activity', '发布活动', { keyboardResizes: true }],
  ['pages/post/post_zhan', '发布展会', { keyboardResizes: true }],
  ['pages/post/post_lord1', '选择照片', { background: '#000000', whiteTitle: true }],
  ['pages/post/post_lord2', '查看照片', { background: '#000000', whiteTitle: true }],
  ['pages/post/post_lord3', '裁剪照片', { background: '#000000', whiteTitle: true }],
  ['pages/dev/rg', '回归测试（开发）'],
  ['pages/post/post_lord4', '发布图文', { keyboardResizes: true }],
  ['pages/post/post_video3', '设置封面', { whiteTitle: true }],
  ['pages/post/post_video4', '发布视频', { keyboardResizes: true }],
  ['pages/user/user', '用户主页', { pageScroll: false, whiteTitle: true }],
  ['pages/user/user_active', '用户行迹', { whiteTitle: true }],
  ['pages/user/active', '活动主页'],
  ['pages/user/lord_zhan', '用户的展会', { whiteTitle: true }],
  ['pages/user/user_pro', '用户的商品', { whiteTitle: true }],
  ['pages/user/user_ziliao', '用户资料', { whiteTitle: true }],
  ['pages/renzheng/renzheng', '认证'],
  ['pages/renzheng/geren', '个人认证'],
  ['pages/renzheng/geren1', '个人认证'],
  ['pages/renzheng/geren2', '个人认证'],
  ['pages/renzheng/qiye', '企业认证'],
  ['pages/renzheng/qiye1', '企业认证'],
  ['pages/renzheng/qiye2', '企业认证'],
  ['pages/renzheng/juese', '角色认证'],
  ['pages/renzheng/juese1', '角色认证'],
  ['pages/renzheng/juese2', '角色认证'],
  ['pages/create/create', '创作中心'],
  ['pages/create/data', '数据中心'],
  ['pages/create/data_fensi', '粉丝分析'],
  ['pages/create/data_zuopin', '作品分析'],
  ['pages/create/qiyehao', '柏舟号'],
  ['pages/create/qiyehao_gopost', '发布'],
  ['pages/create/qiyehao_list_fabu', '我发布的'],
  ['pages/create/qiyehao_list_fabu1', '我发布的'],
  ['pages/create/qiyehao_list_fabu2', '我发布的'],
  ['pages/create/qiyehao_list_maichu', '我卖出的'],
  ['pages/create/qiyehao_list_shouhou', '售后订单'],
  ['pages/create/list_caogao', '草稿箱'],
  ['pages/create/list_shoucang', '我的收藏'],
  ['pages/create/list_view', '浏览记录'],
  ['pages/create/list_view_pro', '浏览记录'],
  ['pages/create/list_view_zhan', '浏览记录'],
  ['pages/create/list_view_active', '浏览记录'],
  ['pages/create/list_plan', '展会计划'],
  ['pages/create/list_plan2', '生成计划表'],
  ['pages/create/orderlist', '我的订单'],
  ['pages/create/orderinfo', '订单详情', { whiteTitle: true }],
  ['pages/create/zhanghao', '账号与密码'],
  ['pages/create/zhanghao_mima', '更换密码'],
  ['pages/create/zhanghao_phone', '更换绑定手机'],
  ['pages/create/zhanghao_youxiang', '绑定邮箱'],
  ['pages/create/list_set_xiaoxi', '消息设置'],
  ['pages/create/list_set_yinsi', '隐私设置'],
  ['pages/create/list_set_yinsi_hei', '黑名单'],
  ['pages/create/list_shouji_xinxi', '个人信息收集和使用清单'],
  ['pages/create/list_gongxiang_xinxi', '个人信息第三方共享清单'],
  ['pages/login/fuwu', '用户服务协议'],
  ['pages/login/yinsi', '隐私政策'],
  ['pages/common/webview', '网页'],
])

/** Layers above pages. The progress strip is used by two pages. */
const layers = [
  'pages/info/video_progress_strip',
  'pages/info/video_top_hit',
  'pages/info/video_swipe',
  'pages/info/video_progress_strip',
]

/**
 * Merges the page paths into an interface of the navigation module, so that module can know them
 * without importing this one. This exists for the compiler only and does nothing at run time.
 * Merging works with an interface but not with a type alias, and the module name must lead to the
 * file that declares `RouteTable`.
 */
declare module '@/platform/navigation/types' {
  interface RouteTable {
    /**
     * Takes the first element of every row, which gives the union 'pages/guide/launch' |
     * 'pages/guide/guide1' and so on. If `pages` were typed as `Row<string>[]`, this would widen
     * to `string` and misspelt paths would compile. Layer paths are not in the union, since
     * `layers` is a separate array of plain strings.
     */
    path: (typeof pages)[number][0]
  }
}

// The home page is part of the main bundle, since nearly every start opens it. `PREFETCHED_PAGES`, which users often
// open next, load when the phone is idle, and all other pages when they open.
const HOME = 'pages/index/index'
/**
 * Entries go to `loadPage` as they stand, so write them as in the page table, without a leading
 * slash or '.vue'. The array is a plain `string[]`, so the compiler does not notice a misspelt
 * path. The home page needs no entry, as its component is already loaded with this module.
 */
const PREFETCHED_PAGES = ['pages/info/info']

/**
 * The import must stay dynamic, since a static one would draw that module into the main bundle. It
 * is fetched at the first call, and later calls get the same module. A failed import rejects, and
 * the rejection passes on to whoever called `load` or `prefetchPages`.
 */
const pageFiles = () => import('./pageFiles')

/**
 * Settings are spread last, so a setting named like one of the fields above would replace it; a
 * row without settings adds nothing. For example, the row 'pages/index/nearby' yields just path,
 * title and `load`, while a layer gets an empty title and `isLayer: true`. As a `const`, this has
 * to stand above `routes`, which calls it while the module is being evaluated.
 */
const toRecord = ([path, title, settings]: Row<string>): RouteRecord => ({
  path,
  title,
  // The home component is wrapped in `default` to have the shape of an imported module, so the
  // caller treats both cases alike. That branch never touches `pageFiles`, so the home page opens
  // without another request for code.
  load: async () => (path === HOME ? { default: HomePage } : (await pageFiles()).loadPage(path)),
  ...settings,
})

/**
 * Loads the listed pages side by side once the loader module is there. It rejects as soon as one
 * of them fails, though loads already begun go on. The modules are not handed back.
 */
export async function prefetchPages(): Promise<void> {
  const { loadPage } = await pageFiles()
  // `map` also passes the index and the array, so `loadPage` must not gain an optional second
  // parameter without a wrapper here.
  await Promise.all(PREFETCHED_PAGES.map(loadPage))
}

/** All routes of the app. */
export const routes: RouteRecord[] = [
  ...pages.map(toRecord),
  ...layers.map((path) => toRecord([path, '', { isLayer: true }])),
]
