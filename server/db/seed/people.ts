/*
 * Fills a database with demo accounts and the relations between them. Profiles are added first and
 * nameless extras after them, because the follows, blocks, cards and verifications that come next
 * refer to accounts by fixed ids, which hold only if the rows were numbered from 1 in that order.
 * Times are offsets back from the context's clock, so the data looks equally fresh whenever it is
 * made. Portraits are requested once, while the module loads.
 */
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { CARD_BASE_FIELDS, CUSTOM_CHOICE } from '#shared/matchSettings'
import { CARD_STATE, VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import { AUTHOR_IDS } from './authors'
import { addMark, addUser } from './insert'
import { documents, portrait } from './pictures'
import { PROFILES } from './profiles'

/** Ids of the demo accounts. The phone numbers have the same order: 13800000001, 13800000002 … */
export const ACCOUNT_IDS = {
  /** The account to sign in with: verified, with a full profile and entries in every list. */
  main: 1,
  friend: 2,
  fan: 3,
  followed: 4,
  merchant: 5,
  blocked: 6,
  blocking: 7,
  newcomer: 8,
  firstAuthor: 9,
  lastAuthor: 20,
} as const

/**
 * With the 12 authors (ids 9 to 20) this gives 100 followers in one unbroken range of ids, 9 to
 * 108.
 */
const VISITOR_COUNT = 88

const SHANGHAI = { province: '上海市', city: '上海市', lat: 31.19, lng: 121.3 }

const SURNAMES = [...'王李张刘杨黄吴徐孙胡朱高郭梁郑谢韩冯董萧程曹袁邓傅曾彭吕卢蒋蔡贾魏薛']
/** Given names of men and of women. The visitors are men and women in turn. */
const GIVEN_NAMES = [
  '望山 照野 嘉树 景行 书航 子牧 立言 云舟 砚青 知行 承泽 怀瑾 向晨'.split(' '),
  '溪亭 听雨 安然 知夏 清禾 子衿 书言 望舒 采薇 静好 一禾 念安 小满'.split(' '),
]

/** The business partners that demo accounts look for, in turn. */
const WANTED_IDENTITIES = [
  ['采购商', '代理商/分销商'],
  ['展商', '服务商'],
  ['媒体/记者', '主办方', '展商'],
]

const BACKGROUNDS = [
  ['#ffd9c2', '#f59f7c'],
  ['#cfe3ff', '#7fa6f0'],
  ['#d7efdc', '#7cc096'],
  ['#f9e6a8', '#efb94d'],
  ['#e3d7f7', '#a78be0'],
] as const

/**
 * Keeps a null for a profile without a gender, so that the positions still match those in
 * PROFILES.
 */
const FACES = PROFILES.map((profile, i) => ('gender' in profile ? face(i, profile.gender) : null))
/**
 * The index goes on after the profiles, so no two portraits share a name. Even visitors get gender
 * 1 and odd ones 2, in step with the lists that visitorName picks from.
 */
const VISITOR_FACES = Array.from({ length: VISITOR_COUNT }, (_, i) => face(PROFILES.length + i, 1 + (i % 2)))

/** Adds all demo accounts, with their follows, blocks, business cards and verifications. */
export function addPeople(context: Context): void {
  const { db } = context
  PROFILES.forEach((profile, i) => {
    // A profile that has no gender key stands for somebody who has just registered: no portrait,
    // place, email or card.
    const isNew = !('gender' in profile)
    // Later keys win, so the order matters: a profile may replace the city, but not the computed
    // position, and the nulls at the end clear the place of a new account. Index 3 gets latitude
    // 31.19 + 0.10 and longitude 121.30 + 0.02.
    addUser(context, {
      phone: `138${String(i + 1).padStart(8, '0')}`,
      ...SHANGHAI,
      ...profile,
      // Spread out, so that distances differ.
      lat: SHANGHAI.lat + ((i * 7) % 11) / 100,
      lng: SHANGHAI.lng + ((i * 5) % 13) / 100,
      avatar: FACES[i],
      seen_at: context.now() - (i + 1) * HOUR_MS,
      ...(!isNew && {
        email: `${profile.username}@example.com`,
        card: {
          range: '全场范围', // matches users at any distance
          identities: WANTED_IDENTITIES[i % WANTED_IDENTITIES.length],
          privacy: { cardVisible: CUSTOM_CHOICE },
          cardVisibleCustom: [...CARD_BASE_FIELDS, 'region', 'email'],
        },
      }),
      ...(isNew && { province: null, city: null, lat: null, lng: null }),
    })
  })
  // Must follow the profiles, so that the visitors get the ids after lastAuthor.
  for (let i = 0; i < VISITOR_COUNT; i++)
    addUser(context, {
      nickname: visitorName(i),
      avatar: VISITOR_FACES[i],
    })

  const { main, friend, fan, followed, merchant, blocked, blocking, newcomer, firstAuthor, lastAuthor } =
    ACCOUNT_IDS
  for (const [from, to] of [
    [main, friend],
    [friend, main],
    [fan, main],
    [main, followed],
    [main, merchant],
  ])
    addMark(context, from, 'follow', to, context.now() - 30 * DAY_MS)
  for (let id = firstAuthor; id <= lastAuthor + VISITOR_COUNT; id++) {
    const place = id - firstAuthor
    // The 0.3 keeps even the first follow in the past, 1.5 hours ago; the last, at place 99, is
    // about 21 days old. The sine changes more slowly than place grows, so a higher id always
    // means an older follow.
    const hoursAgo = (place + 0.3 + 2 * Math.sin(place / 3)) * 5 // some days bring more fans than others
    addMark(context, id, 'follow', main, context.now() - hoursAgo * HOUR_MS)
  }
  for (let id = firstAuthor; id <= lastAuthor; id += 2) addMark(context, main, 'follow', id)
  const authors = [friend, fan, followed, merchant, ...range(firstAuthor, lastAuthor)]
  // Four multiples of the id choose among 16 authors, and the Set drops repeats: id 9 hits the
  // positions 9, 4, 6 and 1, thus authors 14, 9, 11 and 3, and skips itself. Id 16 hits position 0
  // four times and follows just one. The main account is not among these authors, as the loop
  // above has already added its fans.
  for (const id of range(firstAuthor, lastAuthor + VISITOR_COUNT))
    for (const author of new Set([1, 4, 6, 9].map((step) => authors[(id * step) % authors.length])))
      if (author !== id) addMark(context, id, 'follow', author, context.now() - (id + author) * 9 * HOUR_MS)
  addMark(context, main, 'block', blocked)
  addMark(context, blocking, 'block', main)

  db.insert('cards', {
    from_id: friend,
    to_id: main,
    status: CARD_STATE.exchanged,
    created_at: context.now() - 30 * DAY_MS,
    handled_at: context.now() - 30 * DAY_MS,
  })
  verify(context, main, 'gr', { realname: '林小舟' })
  verify(context, main, 'qy', { companyName: '一苇会展工作室' })
  verify(context, merchant, 'qy', { companyName: '海棠商旅服务' })
  verify(context, AUTHOR_IDS.venue, 'qy', { companyName: '东岸会展中心' })
  const idCard = { idcardFront: documents.cardFront.key, idcardBack: documents.cardBack.key }
  verify(
    context,
    newcomer,
    'gr',
    { realname: '李新', idcard: '310101199603120014', idcardValid: '2019/06/18 - 2039/06/18', ...idCard },
    { status: VERIFICATION.rejected, reason: '证件照片不清晰，请重新上传' },
  )
  // The validity field holds two periods joined by a bar; the second is the one given for the
  // identity card in the personal application.
  const company = {
    companyName: '新芽贸易',
    creditCode: '91310101MA1FL00X1A',
    idcardValid: '2021/03/01 - 长期|2019/06/18 - 2039/06/18',
    licenseImg: documents.licence.key,
    legalName: '李新',
    legalIdcard: '310101199603120014',
    ...idCard,
  }
  // The null is needed, since verify would otherwise fill in a decision date.
  verify(context, newcomer, 'qy', company, { status: VERIFICATION.inReview, decided_at: null })
}

/**
 * Surnames repeat after 34 visitors and given names after 26, so a full name returns only after
 * 442, far more than are made. Visitor 35 gets surname 1 and, being odd, name 4 of the second
 * list: 李清禾.
 */
function visitorName(i: number): string {
  const givenNames = GIVEN_NAMES[i % 2]
  return SURNAMES[i % SURNAMES.length] + givenNames[Math.floor(i / 2) % givenNames.length]
}

const range = (first: number, last: number): number[] =>
  Array.from({ length: last - first + 1 }, (_, i) => first + i)

/**
 * Background and hair style cycle separately, which varies their pairing: index 7 with gender 2
 * gets background 2 and a ponytail. Returns the key of the picture, not its content.
 */
function face(index: number, gender: number): string {
  const styles =
    gender === 2 ? (['bob', 'long', 'bun', 'ponytail'] as const) : (['crop', 'side', 'curly'] as const)
  return portrait(`person-${index}`, {
    back: BACKGROUNDS[index % BACKGROUNDS.length],
    face: { style: styles[index % styles.length] },
  }).key
}

/**
 * Assumes an application approved 40 days ago, one day after it was made; `row` is spread last and
 * can replace any of these columns.
 */
function verify(
  { db, now }: Context,
  userId: number,
  kind: 'gr' | 'qy',
  data: object,
  row: object = {},
): void {
  db.insert('applications', {
    user_id: userId,
    kind,
    data,
    status: VERIFICATION.verified,
    created_at: now() - 41 * DAY_MS,
    decided_at: now() - 40 * DAY_MS,
    ...row,
  })
}
