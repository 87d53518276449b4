/** Paths of some pictures. The others are defined where they are used. */

// Top bars
export const NAV_BACK_ICON = '/static/img/fanhui.png'
export const BACK_ICON = '/static/img/icofanhui.png'
/** White, for dark and coloured headers. */
export const BACK_ICON_3 = '/static/img/icofanhui3.png'
export const STICKY_BACK_ICON = '/static/img/ico_sticky_back.svg'
export const STICKY_SHARE_ICON = '/static/img/ico_sticky_share.svg'
export const SHARE_ICON_2 = '/static/img/icofenxiang2.png'
export const BANNER_BACK_ICON = '/static/img/ico_banner_back.svg'
/** Background of the share button on banners, behind `BANNER_SHARE_ICON_2`. */
export const BANNER_SHARE_ICON_1 = '/static/img/ico_banner_share1.svg'
export const BANNER_SHARE_ICON_2 = '/static/img/ico_banner_share2.svg'
export const ICON_HOMEPAGE_BACK = '/static/img/user01.png'
export const ICON_HOMEPAGE_SHARE = '/static/img/icofenxiang.png'
export const cardRainBackIcon = '/static/img/rain/ico_back.svg'
export const ICON_INDEX_SEARCH = '/static/img/indexsearch.png'
export const ICON_SEARCH_NEW = '/static/img/new_icosearch.png'

// Tab indicators and title decorations
export const ICON_CUR = '/static/img/ico_cur.png'
export const TAB_INDICATOR_IMAGE = '/static/img/loginpie.png'
/** A sailing boat, the app's emblem. */
export const ACTIVE_PIE_IMAGE = '/static/img/activepie.png'
/** A wavy line below titles. */
export const GUIDE4_PICTURE_2 = '/static/img/guide4_2.png'
export const POPUP_DIVIDER_ICON = '/static/img/ico_popup_divider.svg'

// Arrows
export const RIGHT_ARROW_ICON_2 = '/static/img/icoyoujiantou2.png'
export const ARROW_RIGHT_ICON = '/static/img/icoyoujiantou.png'
export const DOWN_ARROW_ICON_2 = '/static/img/icoxiajiantou2.png'
export const DROPDOWN_ICON = '/static/img/icoxiajiantou.png'
export const NEARBY_IMAGE_4 = '/static/img/nearby04.png'

// Closing and clearing
export const CLOSE_ICON_2 = '/static/img/icoclose2.png'
export const CLOSE_ICON_4 = '/static/img/icoclose4.png'
export const CLOSE_ICON_5 = '/static/img/icoclose5.png'
export const POST_CLOSE_ICON = '/static/img/icopostclose.png'
export const POPUP_CLOSE_ICON = '/static/img/ico_popup_close.svg'
export const ACTIVE_CLOSE_ICON = '/static/img/activeclose.png'
export const ICON_MESSAGE_CLOSE = '/static/img/messageclose.png'

// Selection
export const USER_CHECK_ICON = '/static/img/usercheckyes.png'
export const RADIO_CHECKED_IMAGE = '/static/img/jubaoico.png'
export const TICK_ICON = '/static/img/new_icodui.png'
export const ICON_RIGHT_OK = '/static/img/rightok.png'

// Posts
export const VIDEO_GLYPH_ICON = '/static/img/bofang.png'
export const VIDEO_FULLSCREEN_ICON = '/static/img/video_fullscreen.png'
export const REVIEW_ICON_3 = '/static/img/icoreview3.png'
export const COMMENT_IMAGE_ICON = '/static/img/ico_cmt_img.svg'
export const SHARE_PM_ICON = '/static/img/share1.png'
export const SHARE_WECHAT_ICON = '/static/img/share2.png'
export const SHARE_QQ_ICON = '/static/img/share3.png'
export const POST_OPT_ICON_EXHIBITION = '/static/img/icopost1.png'
export const POST_OPT_ICON_LOCATION = '/static/img/icopost2.png'
export const POST_OPT_ICON_PERMISSION = '/static/img/icopost3.png'
export const POST_OPT_ICON_ADVANCED = '/static/img/icopost4.png'

// Places, topics, activities
export const MAP_ICON = '/static/img/icomap.png'
/** A shop. */
export const NEARBY_IMAGE_1 = '/static/img/nearby01.png'
/** A flame. */
export const NEARBY_IMAGE_2 = '/static/img/nearby02.png'
export const ACTIVITY_ICON = '/static/img/icohuodong.png'
export const RANK_HOT_ICON = '/static/img/rankhot.png'
export const ACTIVE_HOT_ICON = '/static/img/activehot.png'
export const ICON_ACTIVITY_PREF_1 = '/static/img/activeset1.png'
export const ICON_ACTIVITY_PREF_2 = '/static/img/activeset2.png'
export const ICON_ACTIVITY_PREF_3 = '/static/img/activeset3.png'
/** Emblem beside all names on the card pages. It doesn't mean that the user is verified. */
export const MATCH_VERIFY_ICON = '/static/img/pipeichenggong04.png'

// Backgrounds and placeholders
export const LOGIN_BG_IMAGE = '/static/img/bglogin.png'
export const ACTIVE_BG_IMAGE = '/static/img/activebgc.png'
export const CARD_BACKGROUND_IMAGE = '/static/img/mingpianbg.png'
export const EMPTY_IMAGE = '/static/img/empty.png'
/** Placeholder for a picture that is missing or still loading. */
export const MISSING_PICTURE = '/static/img/icouser2.png'
