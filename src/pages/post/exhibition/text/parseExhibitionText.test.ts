/*
 * Checks parseExhibitionText with two tables and one single test. The first table feeds whole
 * introductions and compares a part of each result. The second feeds short snippets and checks one
 * field plus the complete list of warnings. Both go through read, which flattens the result to
 * plain values, while the last test calls the parser directly for the sources and confidences that
 * read drops. All calls share one fixed clock, because guessed years depend on the current date.
 */
import { expect, test } from 'vitest'
import { parseExhibitionText } from './parseExhibitionText'

/**
 * Months count from 0, so this is 1 June 2025. Moving it can change the expected years of texts
 * that name a day without one.
 */
const now = new Date(2025, 5, 1)

/** Parses a text, and leaves out sources and confidence. */
function read(text: string) {
  // Fields that weren't found are absent here rather than undefined, which the not.toHaveProperty
  // checks rely on.
  const { fields, hints, warnings } = parseExhibitionText(text, { now })
  const values = Object.entries(fields).map(([key, field]) => [key, field.value])
  return {
    ...Object.fromEntries(values),
    regions: hints.regions.map(({ name }) => name),
    categories: hints.categories,
    warnings: warnings.map(({ text }) => text),
  }
}

const END_YEAR = '结束日期跨年，已按次年补全，请核对'

/**
 * `found` lists what a text is tested for, and `missing` names fields that must not appear. A
 * warning that `found` doesn't mention goes unchecked: "预计吸引专业观众6万人次" in the running text raises
 * one about the visitors, and the row passes without it.
 */
const INTRODUCTIONS = [
  {
    of: 'a fact sheet',
    text: `第二十三届华东国际家具博览会
（East China International Furniture Expo）
【展会时间】：2025年9月10日—13日
展会地点：国家会展中心（上海）5.1H、6.1H馆
主办单位：上海衡木会展有限公司
举办周期：一年一届
展览面积：12万平方米
展商数量：1,200家
观众人数：8.5万人次
联系方式：hall5@hengmu-expo.com 021-5555 0123`,
    found: {
      title: '第二十三届华东国际家具博览会',
      title2: 'East China International Furniture Expo',
      showtime: '2025-09-10 至 2025-09-13',
      addr: '国家会展中心(上海)5.1H、6.1H馆',
      zhubancompany: '上海衡木会展有限公司',
      period: 'one',
      jijie: '23',
      showarea: '120000',
      partner: '1200',
      listener: '85000',
      regions: ['中国'],
      categories: ['家具'],
      warnings: [],
    },
  },
  {
    of: 'running text',
    text: `2026广州春季茶产业博览会将于5月21日至25日在珠江会展城A区1-4号馆举办，由广东岭上茶业协会主办。
本届展会规模3.2万平方米，预计吸引专业观众6万人次，汇聚参展企业600余家。观众同比增长30%。`,
    found: {
      showtime: '2026-05-21 至 2026-05-25',
      addr: '珠江会展城A区1-4号馆',
      zhubancompany: '广东岭上茶业协会',
      showarea: '32000',
      listener: '60000',
      partner: '600',
      regions: ['中国'],
    },
  },
  {
    of: 'a foreign fair in English',
    text: `Lumina Berlin Lighting Fair
10 - 13 September 2025, Hall 7.2 and 8
Venue: Messegelände, Halle 7.2, Berlin
Contact: press@lumina-fair.example, +49 30 5550 1012
More than 900 exhibitors, biennial`,
    found: {
      title: 'Lumina Berlin Lighting Fair',
      showtime: '2025-09-10 至 2025-09-13',
      period: 'one_two',
      regions: [],
      warnings: [],
    },
  },
  {
    of: 'a fair over the turn of the year, with numbered labels',
    text: `1、展会名称：哈尔滨冰雪装备展
2、展会时间：12月28日至1月3日
3、展会地点：哈尔滨国际会展体育中心
4、主办方：北疆冰雪产业联盟
5、届数：第九届
2025年度重点展会`,
    found: {
      title: '哈尔滨冰雪装备展',
      showtime: '2025-12-28 至 2026-01-03',
      addr: '哈尔滨国际会展体育中心',
      zhubancompany: '北疆冰雪产业联盟',
      jijie: '9',
      warnings: [END_YEAR],
    },
  },
  {
    of: 'a mail with halls, prices and telephone numbers',
    text: `尊敬的展商：
深圳国际电池储能展 展位火热预订中！
时间：2025/11/05-2025/11/07
展馆：湾区国际会展馆 9号馆、11号馆
标摊 12800元/9㎡，光地 1280元/㎡（36㎡起订）
电话：0755-2025 8899  邮箱：booth2025@shenchu.example.cn
上届展览面积50000平方米，参展商800家`,
    found: {
      showtime: '2025-11-05 至 2025-11-07',
      addr: '湾区国际会展馆 9号馆、11号馆',
      showarea: '50000',
      partner: '800',
      regions: ['中国'],
      categories: ['电池'],
    },
    missing: ['title'],
  },
  {
    of: 'a numbered list, whose numbers are no amounts',
    text: `展会亮点
1. 展商阵容强大
2. 观众来自全球
3. 专业观众预登记开放`,
    found: { warnings: [] },
    missing: ['listener', 'partner', 'title'],
  },
  {
    of: 'a fair abroad',
    text: `展会名称：《法兰克福国际汽车零部件展》
英文名称：Auto Parts Main
展会地点：德国法兰克福展览中心
组展单位：上海远帆会展
举办时间：2026.9.8-12`,
    found: {
      title: '法兰克福国际汽车零部件展',
      title2: 'Auto Parts Main',
      addr: '德国法兰克福展览中心',
      showtime: '2026-09-08 至 2026-09-12',
      regions: ['德国'],
      categories: ['汽车', '汽配'],
    },
  },
  {
    of: 'a text with links, whose addresses are no facts',
    text: `新闻：https://a.example/2026/12/20
展会地点：杭州国际博览中心 https://a.example/map
主办单位：杭州茶会 https://a.example/expo/2027
观众登记：https://a.example/b，开放中`,
    found: { addr: '杭州国际博览中心', zhubancompany: '杭州茶会', warnings: [] },
    missing: ['showtime', 'listener'],
  },
  {
    of: 'several halls with an area each',
    text: '展览面积：3万平方米\n展览面积：5万平方米\n场馆面积9万平方米',
    found: { showarea: '30000', warnings: ['文中出现多个展览面积，已取第一个表头值，请核对'] },
  },
]

test.each(INTRODUCTIONS)('reads $of', ({ text, found, missing = [] }) => {
  const result = read(text)
  // toMatchObject ignores extra keys but compares arrays in full, so `warnings: []` demands that
  // there are none, and `regions: ['中国']` allows no second region.
  expect(result).toMatchObject(found)
  for (const key of missing) expect(result).not.toHaveProperty(key)
})

// A row without `value` expects the field to be absent, and one without `warnings` expects none at
// all. Several rows differ just in order or spacing, because a number between two words can belong
// to either: in "45000名观众 900家展商", the 900 follows 观众 but counts exhibitors. "第三百届" gives nothing
// because 300 is above the limit of 200 for editions.
test.each([
  { text: '届数：一百零五', key: 'jijie', value: '105' },
  { text: '第三百届', key: 'jijie' },
  { text: '第0届', key: 'jijie' },
  { text: '场馆面积5万平方米', key: 'showarea' },
  { text: '展会面积：200万平方米', key: 'showarea', warnings: ['展览面积识别值 2000000 超出上限，已跳过'] },
  {
    text: '预计观众10万人次',
    key: 'listener',
    value: '100000',
    warnings: ['观众人数来自「预计 / 上届」表述，请核对'],
  },
  { text: '观众同比增长30%', key: 'listener' },
  { text: '1500家中外企业参展', key: 'partner', value: '1500' },
  { text: '汇聚来自20个国家和地区1500家企业', key: 'partner', value: '1500' },
  { text: '参展商：20个国家和地区1500家企业', key: 'partner', value: '1500' },
  { text: '900家展商 45000名观众', key: 'partner', value: '900' },
  { text: '45000名观众 900家展商', key: 'listener', value: '45000' },
  { text: '参展商1200，专业观众4.5万，面积5万平米', key: 'listener', value: '45000' },
  { text: '参展商1000名，观众4.5万人次', key: 'partner', value: '1000' },
  { text: '展商2000家 专业观众10万\n家具展区', key: 'listener', value: '100000' },
  { text: '专业观众4.5万，900家展商', key: 'listener', value: '45000' },
  { text: '观众45000，家居馆', key: 'listener', value: '45000' },
  { text: '45000名观众 展商 900 家', key: 'listener', value: '45000' },
  { text: '45000名观众和900家电子企业参展', key: 'listener', value: '45000' },
  { text: '900家展商 45000名 专业观众', key: 'partner', value: '900' },
  { text: '参展商900名 观众45000名', key: 'partner', value: '900' },
  { text: '参展商900名和观众45000名', key: 'partner', value: '900' },
  { text: '各参展企业：2027西部农机展将在西安举行', key: 'partner' },
  { text: '2027渔业展\n观众入场时间：9:00', key: 'listener' },
  { text: '专业观众：5月20日起登记', key: 'listener' },
  { text: '观众限18岁以上，普通观众票价50元', key: 'listener' },
  { text: '1'.repeat(100_000), key: 'partner' }, // takes a minute if a pattern backtracks
  { text: '【展会名称】2027贵阳辣椒博览会', key: 'title', value: '2027贵阳辣椒博览会' },
  { text: '【邀请函】2027贵阳辣椒博览会', key: 'title', value: '2027贵阳辣椒博览会' },
  { text: '一年两届，每年一届', key: 'period', value: 'two' },
  { text: '每两年一届', key: 'period', value: 'one_two' },
  { text: ' \u200b\n', key: 'title' },
])('finds $value as $key in "$text"', ({ text, key, value, warnings = [] }) => {
  const result = read(text)
  // The cast has no effect at run time: the row's own key is read, and a missing field gives
  // undefined, like the missing `value`.
  expect(result[key as 'jijie']).toBe(value)
  expect(result.warnings).toEqual(warnings)
})

test('returns the source and confidence of each value', () => {
  const { fields, hints } = parseExhibitionText(
    '展会时间：2025年3月10日至12日\n展会地点：法兰克福展览中心上海分馆',
    { now },
  )
  // The source is quoted from the normalised text, so the full-width colon of the input comes back
  // as an ASCII one.
  expect(fields.showtime).toEqual({
    value: '2025-03-10 至 2025-03-12',
    source: '展会时间:2025年3月10日至12日',
    confidence: 0.92,
    guessed: [],
  })
  // Without a title, the address alone is searched for cities. Longer names are tried first, so
  // 法兰克福 with four characters comes before 上海 with two.
  expect(hints.regions).toEqual([
    { name: '德国', keyword: '法兰克福' },
    { name: '中国', keyword: '上海' },
  ])
})
