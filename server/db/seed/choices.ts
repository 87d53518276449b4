/*
 * Fills the table `dics` with the choices that users pick from. Categories, professions,
 * industries and activities come from the constants below through `addTree`; regions come from two
 * text files through `readPlaces`. Pictures of activity types are attached last, since `choiceId`
 * has to find the rows by name. Other seed code uses `choiceId` in the same way, so the names here
 * act as keys for it.
 */
import { readFileSync } from 'node:fs'
import type { Context } from '../../context'
import { CHOICE } from '../../services/choices'
import type { Database } from '../database'
import { addPicture } from './insert'
import * as draw from './pictures'
import type { Picture } from './pictures'

/**
 * A space separates the children, so no name may contain one.
 */
const CATEGORIES = {
  消费品:
    '家具 照明 礼品 玩具 化妆品 厨房卫浴 婴童用品 文具 智能家居 箱包 手表 美容美发 宠物 乐器 音响 婚庆用品 奢侈品',
  工业制造: '工业机械 工业自动化 五金工具 模具 焊接切割 冶金铸造 矿业机械 安防劳保',
  纺织时尚: '纺织服装 服装服饰 鞋 珠宝 眼镜',
  食品酒饮: '食品 饮料 酒 餐饮 农业牧业 农业机械',
  新能源: '电动车 电池 太阳能 电力 环保 石油和天然气 化工与燃料',
  汽车交通: '汽车 汽配 轮胎 轨道交通 船舶海事',
  医疗健康: '医疗器械 医药健康 保健品 仪器',
  建筑家装: '建筑材料 装潢装饰 制冷 新材料',
  电子科技: '计算机 软件 通讯 传感器 航空航天',
  服务文旅: '物流仓储 印刷包装 旅游观光 酒店 媒体与广告 房地产 金融 教育培训 体育户外',
  文化艺术: '艺术 古董 图书 动漫 舞台灯光',
}

const PROFESSIONS = {
  会展: '展会策划 展台设计师 场馆运营 搭建项目经理 展商服务',
  市场: '市场总监 品牌经理 市场专员 公关经理 内容运营',
  销售: '外贸经理 大客户销售 渠道经理 海外销售 销售总监',
  采购: '采购经理 买手 供应链经理 面料买手 选品经理',
  设计: '工业设计师 玩具设计师 平面设计师 空间设计师 包装设计师',
  技术: '产品经理 工程师 研发总监 质量经理 售后工程师',
  媒体: '行业记者 视频编导 摄影师 主持人 自由撰稿人',
  管理: '创始人 总经理 物流总监 商旅顾问 行政经理',
}

const INDUSTRIES =
  '会展服务 设计 家居 媒体 旅游服务 礼品 零售 消费电子 美妆 机械设备 食品饮料 新能源 玩具 纺织服装 物流 人工智能 医疗健康 汽车 建材 教育培训'

/** Each type begins with the key of its tab in the app. */
const ACTIVITIES = {
  'official 官方活动': '开幕式 新品发布 主题论坛 颁奖典礼 巡馆导览',
  'business 商务对接': '采购对接 项目路演 经销商招募 海外买家 圆桌会',
  'enterprise 企业活动': '工厂开放日 客户答谢 品牌快闪 样品品鉴 招聘会',
  'meet 去见': '逛展搭子 咖啡局 拼车去展馆 机场同行 饭搭子',
  'circle 圈子活动': '设计师之夜 外贸人茶话会 摄影扫街 读书会 行业沙龙',
  'training 学习培训': '参展实训 外贸英语 短视频课 展台设计课 报关入门',
  'social 社交娱乐': '城市漫步 桌游夜 羽毛球 剧本杀 露营',
}

/**
 * The keys are the Chinese names from `ACTIVITIES` without the English word before them. A key
 * that matches no activity makes `addChoices` throw.
 */
const TYPE_PICTURES: Record<string, Picture> = {
  官方活动: draw.stage('blue', 'square'),
  商务对接: draw.tabletop('cards', 'square'),
  企业活动: draw.factory('#2fd0a0', '#e3efe9', 'square'),
  去见: draw.still('espresso', 'square'),
  圈子活动: draw.gathering('shanghai', 'dusk', 'square'),
  学习培训: draw.tabletop('work', 'square'),
  社交娱乐: draw.city('shanghai', 'golden', 'terrace', 'square'),
}

/** Owner of pictures that belong to no account. */
const NO_USER = 0

/** Adds all trees and lists from which users choose. */
export function addChoices(context: Context): void {
  const { db } = context
  addTree(db, CHOICE.category, CATEGORIES)
  addTree(db, CHOICE.profession, PROFESSIONS)
  // Turns the flat list into a tree whose entries have no children, so that `addTree` can store it
  // too.
  addTree(db, CHOICE.industry, Object.fromEntries(INDUSTRIES.split(' ').map((name) => [name, ''])))
  addTree(db, CHOICE.activity, ACTIVITIES)
  addRegions(db)
  for (const [name, picture] of Object.entries(TYPE_PICTURES)) {
    addPicture(context, NO_USER, picture)
    db.run('UPDATE dics SET icon = ? WHERE id = ?', picture.key, choiceId(db, CHOICE.activity, name))
  }
}

/** Finds a choice by its name. Throws if the demo data has a wrong name. */
export function choiceId(db: Database, type: number, name: string): number {
  // `max(id)` settles names that occur more than once: the row inserted last wins. If a parent and
  // its child share a name, that is the child, as parents are inserted first. With no match, `max`
  // gives NULL and the check below throws.
  const id = db.value('SELECT max(id) FROM dics WHERE type = ? AND name = ?', type, name)
  if (!id) throw new Error(`no choice "${name}" of type ${type}`)
  return id
}

function addTree(db: Database, type: number, tree: Record<string, string>): void {
  Object.entries(tree).forEach(([label, children], sort) => {
    // Reversing puts the name first whether or not there is a key: 'official 官方活动' gives the name
    // 官方活动 and `ename` 'official', while '会展' gives just a name and `ename` null.
    const [name, ename = null] = label.split(' ').reverse()
    const parent_id = db.insert('dics', { type, name, ename, sort })
    // Splitting an empty string gives one empty entry; the filter drops it, so that industries get
    // no nameless child.
    for (const [i, child] of children.split(' ').filter(Boolean).entries())
      db.insert('dics', { type, parent_id, name: child, sort: i })
  })
}

/** Adds the tree of regions: continents, countries and cities; in China, provinces between country and cities. */
function addRegions(db: Database): void {
  // Ids of the continents added so far. Several lines share a continent, which must get a single
  // row.
  const parents = new Map<string, number>()
  for (const { head, places } of readPlaces('world.txt')) {
    const [continent, country] = head.split('/')
    const top = parents.get(continent) ?? addRegion(db, 0, { name: continent })
    parents.set(continent, top)
    const id = addRegion(db, top, { name: country })
    for (const place of places) addRegion(db, id, place)
    // China needs its row first, as the provinces hang under its id.
    if (country === '中国') addProvinces(db, id)
  }
}

function addProvinces(db: Database, china: number): void {
  for (const { head, places } of readPlaces('china.txt')) {
    // 'B北京市' becomes the name 北京市 with the initial 'B'. This needs an initial of exactly one
    // character.
    const province = addRegion(db, china, { name: head.slice(1), initial: head[0] })
    for (const { name, ...place } of places)
      addRegion(db, province, { ...place, name: name.slice(1), initial: name[0] })
  }
}

const addRegion = (db: Database, parent_id: number, row: object): number =>
  db.insert('dics', { type: CHOICE.region, parent_id, ...row })

interface Place {
  name: string
  lng: number
  lat: number
}

/**
 * Reads lines like "continent/country: city longitude latitude, …". In china.txt, each name follows its pinyin
 * initial: "B北京市".
 */
function readPlaces(file: string): { head: string; places: Place[] }[] {
  // The path is resolved from this module, so the working directory doesn't matter. Trimming
  // removes the final line break; an empty line would have no list after the colon and would throw
  // below.
  const lines = readFileSync(new URL(file, import.meta.url), 'utf8')
    .trim()
    .split('\n')
  return lines.map((line) => {
    const [head, list] = line.split(':')
    // Drops blank entries, so a country without cities or a trailing comma is fine.
    const places = list.split(',').filter((text) => text.trim())
    return {
      head,
      places: places.map((text) => {
        // A name must not contain a space: 'Paris 2.35 48.85' is read well, but 'New York …' would
        // make `lng` NaN.
        const [name, lng, lat] = text.trim().split(' ')
        return { name, lng: Number(lng), lat: Number(lat) }
      }),
    }
  })
}
