/*
 * Holds the tours and visas of the demo data as constants that other seed code can insert. Both
 * share the basic product fields; a tour adds its departure and size, and a visa its conditions,
 * most of which come from common defaults. The calls to `draw` run once, when the module is
 * loaded. Entries contain neither ids nor calendar dates, so the same lists work on whatever day
 * the demo data is created.
 */
import * as draw from '../pictures'
import type { Picture } from '../pictures'
import type { Author } from '../authors'

/**
 * The title is more than a label: contentIdByTitle finds content by it and sampleUsers takes it as
 * seed. Keep titles unique, and rename one together with the seed data that looks it up. Lines in
 * `text` are separated by \n, where htmlOf splits paragraphs.
 */
interface Product {
  title: string
  country: string
  text: string
  /**
   * Entries may have different numbers of pictures, but each has at least one. addReviews wraps
   * its index around the stored list.
   */
  imgs: readonly Picture[]
  /** Yuan, for the cheapest SKU. */
  price: number
  /**
   * Each entry with a `state` names 'planner' here, so what is in review or rejected belongs to an
   * author who also has products on sale.
   */
  by?: Author
  /** On sale by default. */
  state?: 'in review' | 'rejected'
}

/**
 * The departure is relative, so it lies ahead whenever the demo data is created: `leaves: 17`
 * means 17 days later, in any year.
 */
export interface Tour extends Product {
  /** Days until the departure. */
  leaves: number
  /**
   * Must agree with the title, which repeats it: '法兰克福消费品展 8 天 6 晚' has 8 here. Nothing derives
   * one from the other.
   */
  days: number
  /**
   * The text may mention this number too, as '只带十六个人' does for 16 seats, so change both together.
   */
  seats: number
}

/**
 * Ten tours are on sale; the last two are in review and rejected. The order isn't by departure,
 * which ranges from 17 to 100 days ahead.
 */
export const TOURS: readonly Tour[] = [
  {
    title: '法兰克福消费品展 8 天 6 晚',
    country: '德国',
    text: '住在展馆两站地铁以内，每天早上有中文领队陪您走到展馆门口。\n第五天下午留给自己：老城、河边，或者补觉。',
    imgs: [draw.city('frankfurt', 'golden'), draw.tabletop('itinerary')],
    price: 16800,
    leaves: 39,
    days: 8,
    seats: 32,
  },
  {
    title: '迪拜照明展商务小团 6 天',
    country: '阿联酋',
    text: '只带十六个人。两场买家晚餐已约好，菜单也试过了。\n含一晚沙漠营地，看一次真正的黑。',
    imgs: [draw.city('dubai', 'dusk'), draw.landscape('desert', 'golden')],
    price: 12600,
    leaves: 47,
    days: 6,
    seats: 16,
  },
  {
    title: '东京玩具与厨具老铺考察 7 天',
    country: '日本',
    text: '一条地铁线，七家老铺。每一家的店主都会讲他家的第三代。',
    imgs: [draw.city('tokyo', 'dusk', 'road'), draw.still('bears')],
    price: 11900,
    leaves: 21,
    days: 7,
    seats: 24,
  },
  {
    title: '米兰设计周边走边聊 9 天',
    country: '意大利',
    text: '设计师带队，不赶路。每天三个院子、一个馆、一杯站着喝的咖啡。',
    imgs: [draw.city('milan', 'golden'), draw.still('blueChair')],
    price: 21800,
    leaves: 64,
    days: 9,
    seats: 20,
    by: 'planner',
  },
  {
    title: '拉斯维加斯礼品周 8 天',
    country: '美国',
    text: '含展馆旁酒店、接送机和一场独立店主见面会。时差第一天不排行程。',
    imgs: [draw.city('vegas', 'night'), draw.still('parcels')],
    price: 23600,
    leaves: 53,
    days: 8,
    seats: 28,
  },
  {
    title: '狮城设计生活展 5 天 4 晚',
    country: '新加坡',
    text: '短、轻、不累，适合第一次出国参展的团队。',
    imgs: [draw.city('singapore', 'golden'), draw.still('armchair')],
    price: 7980,
    leaves: 60,
    days: 5,
    seats: 30,
  },
  {
    title: '莱茵河机械工厂深度参观 7 天',
    country: '德国',
    text: '四家家族工厂，都肯打开车间的门。翻译懂图纸。',
    imgs: [draw.factory('#2f8fd0', '#e6ecf2'), draw.city('frankfurt', 'morning')],
    price: 18900,
    leaves: 17,
    days: 7,
    seats: 18,
    by: 'planner',
  },
  {
    title: '巴黎家居展 + 市集寻宝 8 天',
    country: '法国',
    text: '白天看新，周末淘旧。行李额多送十公斤。',
    imgs: [draw.city('paris', 'golden', 'road'), draw.still('vases')],
    price: 19800,
    leaves: 78,
    days: 8,
    seats: 22,
  },
  {
    title: '曼谷食品展 5 天吃喝团',
    country: '泰国',
    text: '展馆里谈生意，展馆外做功课。夜市路线由两位老饕带队。',
    imgs: [draw.city('bangkok', 'golden'), draw.tabletop('noodles')],
    price: 5680,
    leaves: 33,
    days: 5,
    seats: 36,
  },
  {
    title: '伊斯坦布尔面料展 7 天',
    country: '土耳其',
    text: '五百年的布市场，两天走不完。带一只空箱子出发。',
    imgs: [draw.city('istanbul', 'dusk'), draw.still('fabrics')],
    price: 13500,
    leaves: 70,
    days: 7,
    seats: 20,
  },
  {
    title: '伦敦礼品展 7 天',
    country: '英国',
    text: '正在确认酒店，审核通过后开放报名。',
    imgs: [draw.city('london', 'golden')],
    price: 20800,
    leaves: 90,
    days: 7,
    seats: 24,
    by: 'planner',
    state: 'in review',
  },
  {
    title: '海岛团建式逛展 6 天',
    country: '印度尼西亚',
    text: '上午开会，下午下海。',
    imgs: [draw.landscape('sea', 'noon')],
    price: 8800,
    leaves: 100,
    days: 6,
    seats: 40,
    by: 'planner',
    state: 'rejected',
  },
]

/**
 * Conditions are texts to show, such as '3个月', and can't be compared or calculated with. Setting
 * `isOnline` doesn't change `interview`: each online visa also has to replace the default, which
 * asks for fingerprints, with '无需面试'.
 */
export interface Visa extends Product {
  kind: string
  interview: string
  valid: string
  stay: string
  entries: string
  /** Applied for online, without sending the passport. */
  isOnline?: boolean
}

/**
 * Conditions that apply unless an entry says otherwise. A change here reaches each visa that
 * doesn't override the field.
 */
const usual = { kind: '商务签证', interview: '需录指纹', valid: '3个月', stay: '30天', entries: '单次' }

/**
 * `...usual` comes first in each entry because later fields win. The Japanese visa replaces
 * `interview`, `valid` and `entries` but keeps `kind` and the stay of 30天; with the spread at the
 * end, the defaults would overwrite its own values.
 */
export const VISAS: readonly Visa[] = [
  {
    ...usual,
    title: '德国商务签证 · 参展专用材料',
    country: '德国',
    text: '附展位确认函模板和邀请函翻译。预约紧张时帮您盯名额，夜里也盯。',
    imgs: [draw.tabletop('passports'), draw.city('frankfurt', 'noon', 'road')],
    price: 980,
  },
  {
    ...usual,
    title: '越南电子签 最快 3 天',
    country: '越南',
    text: '不用寄护照，手机拍照即可。',
    imgs: [draw.tabletop('noodles')],
    price: 420,
    interview: '无需面试',
    isOnline: true,
  },
  {
    ...usual,
    title: '日本商务多次签 三年有效',
    country: '日本',
    text: '常跑东京的朋友，这一次办好，三年都轻松。',
    imgs: [draw.city('tokyo', 'noon', 'terrace')],
    price: 1280,
    interview: '无需面试',
    valid: '3年',
    entries: '三年多次',
  },
  {
    ...usual,
    title: '意大利申根签 设计周加急',
    country: '意大利',
    text: '设计周前两个月是高峰，越早越便宜。',
    imgs: [draw.city('milan', 'morning', 'road')],
    price: 1080,
  },
  {
    ...usual,
    title: '美国 B1/B2 签证 面试辅导',
    country: '美国',
    text: '两次模拟面试，练到不紧张为止。',
    imgs: [draw.city('vegas', 'golden')],
    price: 1680,
    interview: '需面试+录指纹',
    valid: '10年',
    stay: '180天',
    entries: '多次',
  },
  {
    ...usual,
    title: '印度电子签 3 个工作日',
    country: '印度',
    text: '一张照片、一份表格，其余交给我们。',
    imgs: [draw.tabletop('travel')],
    price: 260,
    interview: '无需面试',
    isOnline: true,
    valid: '2年',
    entries: '多次',
  },
  {
    ...usual,
    title: '法国申根签 材料代整理',
    country: '法国',
    text: '把您的材料按使馆喜欢的顺序排好。',
    imgs: [draw.city('paris', 'dusk', 'road')],
    price: 1080,
    by: 'planner',
  },
  {
    ...usual,
    title: '英国商务访客签 六个月',
    country: '英国',
    text: '含资料翻译与在线填表。',
    imgs: [draw.city('london', 'morning')],
    price: 1580,
    valid: '6个月',
    stay: '180天',
    entries: '多次',
  },
  {
    ...usual,
    title: '沙特电子签 省心办',
    country: '沙特阿拉伯',
    text: '旺季前一周也来得及。',
    imgs: [draw.landscape('desert', 'noon')],
    price: 230,
    interview: '无需面试',
    isOnline: true,
  },
  {
    ...usual,
    title: '土耳其电子签 当天出',
    country: '土耳其',
    text: '上午下单，下午打印。',
    imgs: [draw.city('istanbul', 'golden')],
    price: 390,
    interview: '无需面试',
    isOnline: true,
  },
  {
    ...usual,
    title: '西班牙申根签 商务加急',
    country: '西班牙',
    text: '审核通过后开放预约。',
    imgs: [draw.landscape('sea', 'golden')],
    price: 1080,
    by: 'planner',
    state: 'in review',
  },
  {
    ...usual,
    title: '加拿大签证 全程陪同',
    country: '加拿大',
    text: '周期较长，请预留两个月。',
    imgs: [draw.landscape('mountains', 'noon')],
    price: 1880,
    by: 'planner',
    state: 'rejected',
  },
]
