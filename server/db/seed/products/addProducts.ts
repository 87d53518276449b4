/*
 * Turns the tours and visas of the product list into published content rows with skus. `addTour`
 * and `addVisa` build the fields peculiar to their kind and hand them to `addProduct` for the
 * shared ones, then add the skus that refer to the row by its id. Prices stay in yuan on the way
 * and become fen when they are stored.
 */
import { DAY_MS } from '#shared/durations'
import { toFen } from '#shared/money'
import { PRODUCT_STATE } from '#shared/states'
import type { Context } from '../../../context'
import { dateText, dayStart } from '../../../time'
import { CHOICE } from '../../../services/choices'
import { KIND, type Kind } from '../../../services/content/kinds'
import { AUTHOR_IDS } from '../authors'
import { choiceId } from '../choices'
import { tabletop } from '../pictures'
import { FIRST_IDS, htmlOf, addPublished } from '../publish'
import { type Tour, TOURS, type Visa, VISAS } from './products'

/**
 * Ids follow from list positions, so inserting an entry in the middle shifts the later ones, along
 * with the ages, likes and sales figures computed from them.
 */
export function addProducts(context: Context): void {
  TOURS.forEach((tour, i) => addTour(context, tour, i))
  VISAS.forEach((visa, i) => addVisa(context, visa, i))
}

/** A tour's dates, as its page shows them. */
export const periodText = (start: number, end: number): string => `${dateText(start)}至${dateText(end)}`

const SAMPLE = tabletop('passports')
const SUPPLIER = { gongyingshang: '海棠商旅服务', gongyingshangphone: '021-00000005' }

function addTour(context: Context, tour: Tour, i: number): void {
  const start = dayStart(context.now()) + tour.leaves * DAY_MS
  // The day of departure counts as the first: 9 days starting on day 30 end on day 38.
  const end = start + (tour.days - 1) * DAY_MS
  addProduct(context, KIND.groupTour, FIRST_IDS.tour + i, tour, {
    start_at: start,
    end_at: end,
    data: {
      ...SUPPLIER,
      groupchuxingtime: periodText(start, end),
      maxnum: tour.seats,
      addnum: 4,
      feein: '往返机票、全程四星酒店、每日早餐、展馆接送、中文领队、展会门票。',
      feenotin: '签证费、午晚餐、个人消费、行李超重费、单房差。',
    },
  })
  const cities = ['上海', '广州']
  const rooms = [['双床房', 1] as const, ['大床房', 1.18] as const]
  // Makes four skus. At a price of 10000 yuan Shanghai costs 10000 and 11800, Guangzhou 10300 and
  // 12100. Each sku gets the full number of seats as stock, so the limit for the whole tour is
  // `maxnum`, not the sum of the stocks.
  for (const [n, departure] of cities.entries())
    for (const [room, factor] of rooms)
      addSku(
        context,
        FIRST_IDS.tour + i,
        departure,
        room,
        Math.round(tour.price * factor) + n * 300,
        tour.seats,
      )
}

const REQUIRED_DOCUMENTS = [
  { filename: '护照', filetype: '原件', filenum: 1, fileinfo: '有效期六个月以上', feidemo: SAMPLE.key },
  { filename: '白底照片', filetype: '原件', filenum: 2, fileinfo: '35×45 毫米', feidemo: '' },
  { filename: '营业执照', filetype: '复印件', filenum: 1, fileinfo: '加盖公章', feidemo: '' },
]
const ONLINE_FILES = [
  { filename: '护照首页', filetype: '照片', filenum: 1, fileinfo: '有效期六个月以上', feidemo: SAMPLE.key },
  { filename: '白底照片', filetype: '照片', filenum: 1, fileinfo: '手机拍摄即可', feidemo: '' },
]

function addVisa(context: Context, visa: Visa, i: number): void {
  addProduct(context, KIND.visa, FIRST_IDS.visa + i, visa, {
    data: {
      ...SUPPLIER,
      visatype: visa.kind,
      visamianshizhiwen: visa.interview,
      visayouxiaoqi: visa.valid,
      visatingliutianshu: visa.stay,
      visarujingcishu: visa.entries,
      visadingdanyouxiaoqi: '下单后90天',
      visasoulidiqu: '全国受理',
      files: visa.isOnline ? ONLINE_FILES : REQUIRED_DOCUMENTS,
    },
  })
  addSku(context, FIRST_IDS.visa + i, '标准办理', null, visa.price, 500)
  addSku(context, FIRST_IDS.visa + i, '加急办理', null, visa.price + 300, 100)
  // Visas at even positions get a third sku, so the samples include products with two choices and
  // with three.
  if (i % 2 === 0) addSku(context, FIRST_IDS.visa + i, '加急 + 材料代整理', null, visa.price + 580, 100)
}

/**
 * `row` is spread after the shared fields and may replace them; the state comes last, so a product
 * in review or rejected ends up without a publication date whatever `row` holds. With no `state`,
 * those spreads add nothing. Age and likes vary with the id: 103 gives 120 + 3 * 9 = 147 hours and
 * 20 + 1751 % 60 = 31 likes, but a product with a `state` has 0.
 */
function addProduct(context: Context, kind: Kind, id: number, product: Tour | Visa, row: object): void {
  const { title, text, imgs, country, price, by = 'travel', state } = product
  addPublished(context, {
    id,
    kind,
    user_id: AUTHOR_IDS[by],
    hoursAgo: 24 * 5 + (id % 50) * 9,
    title,
    text,
    imgs,
    likes: state ? 0 : 20 + ((id * 17) % 60),
    row: {
      city: null,
      region_id: choiceId(context.db, CHOICE.region, country),
      body: htmlOf(text) + imgs.map(({ key }) => `<img src="${key}">`).join(''),
      price: toFen(price),
      ...row,
      ...(state === 'in review' && { status: PRODUCT_STATE.inReview, published_at: null }),
      ...(state === 'rejected' && {
        status: PRODUCT_STATE.rejected,
        published_at: null,
        remark: '请补充行程与费用说明后重新提交',
      }),
    },
  })
}

/**
 * Expects yuan and converts to fen here, so callers must not convert first. `item` is null when
 * there is no second choice.
 */
const addSku = (
  { db }: Context,
  content_id: number,
  name: string,
  item: string | null,
  yuan: number,
  stock: number,
): number => db.insert('skus', { content_id, name, item, price: toFen(yuan), stock })
