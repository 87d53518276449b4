/*
 * Publishes the demo exhibitions with dates relative to today and figures computed from their
 * position in the list, so that they differ but stay the same in a new database. One number,
 * `fans`, drives likes, collects, visitors and, by default, exhibitors, from which the areas and
 * listeners follow. Venue and choices are resolved first, then the content is added, and last the
 * visitors' marks that point to it.
 */
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../../context'
import { dateText, dayStart, keepWallTime } from '../../../time'
import { CHOICE } from '../../../services/choices'
import { KIND } from '../../../services/content/kinds'
import { timeZoneOf } from '../../../services/timeZones'
import { AUTHOR_IDS } from '../authors'
import { choiceId } from '../choices'
import { addMark } from '../insert'
import { sampleUsers, FIRST_IDS, addPublished } from '../publish'
import { type Exhibition, EXHIBITIONS, VENUES } from './exhibitions'

export function addExhibitions(context: Context): void {
  EXHIBITIONS.forEach((exhibition, i) => addExhibition(context, exhibition, i))
}

/**
 * 1249 becomes 1200 and 1250 becomes 1300; counts below 50 become 0.
 */
const toHundreds = (count: number): number => Math.round(count / 100) * 100

function addExhibition(context: Context, exhibition: Exhibition, i: number): void {
  const { db, now } = context
  const { title, english, category, days, about, imgs, by = 'planner' } = exhibition
  const venue = VENUES[exhibition.venue]
  const start = dayStart(now() + exhibition.from * DAY_MS)
  // One second before midnight, so that the date text names the last day itself: three days from
  // the 1st end on the 3rd, not the 4th.
  const end = start + days * DAY_MS - 1000
  const zone = timeZoneOf(context, venue)
  // Stays between 14 and 96. Position 1 gives 96 - 29 = 67.
  const fans = 96 - ((i * 29) % 83)
  const { exhibitors = fans * 9 } = exhibition
  // Between 80 and 129 per exhibitor. Position 1 without a given count has 67 * 9 = 603
  // exhibitors, and 603 * 93 = 56079 is rounded to 56100.
  const area = toHundreds(exhibitors * (80 + ((i * 13) % 50)))
  const leaf = choiceId(db, CHOICE.category, category)
  const region = choiceId(db, CHOICE.region, venue.city)
  const country = choiceId(db, CHOICE.region, venue.country)

  // The stored times pass through `keepWallTime` with the venue's zone, while the `showtime` text
  // is made from the unconverted values.
  addPublished(context, {
    id: FIRST_IDS.exhibition + i,
    kind: KIND.exhibition,
    user_id: AUTHOR_IDS[by],
    hoursAgo: 24 * 9 + i * 7,
    title,
    text: [
      about,
      ...imgs.slice(1).map(({ key }) => `<img src="${key}">`),
      '开放时间：每天 9:00 至 17:00，最后一天 15:00 停止入场。',
      '凭实名预约入场，现场可以补办证件。',
    ].join('\n'),
    imgs,
    likes: Math.ceil(fans / 2),
    collects: fans,
    row: {
      city: venue.city,
      place: venue.name,
      address: venue.address,
      lat: venue.lat,
      lng: venue.lng,
      start_at: keepWallTime(start, null, zone),
      end_at: keepWallTime(end, null, zone),
      zone,
      cat_id: leaf,
      region_id: region,
      data: {
        title2: english,
        syncbaizhou: 1,
        shows: {
          showname: title,
          showtime: `${dateText(start)} 至 ${dateText(end)}`,
          addr: venue.address,
          period: 'one',
          jijie: String(3 + ((i * 5) % 19)),
          zhubancompany: `${title.split(' · ')[0]}组委会`,
          area1: String(db.value('SELECT parent_id FROM dics WHERE id = ?', country)),
          area2: country,
          cityid: region,
          typecode1: leaf,
          typecode2: '',
          typename1: db.value(
            'SELECT p.name FROM dics c JOIN dics p ON p.id = c.parent_id WHERE c.id = ?',
            leaf,
          ),
          listener: String(toHundreds(exhibitors * (50 + ((i * 17) % 60)))),
          partner: String(exhibitors),
          showarea: String(area),
          goodprice: '1280',
          goodareamin: '9',
          goodarea: String(Math.round(area * 0.3)),
          badprice: '1080',
          badareamin: '36',
          badarea: String(Math.round(area * 0.5)),
          feemenpiao: i % 5 === 4 ? '50' : '0',
        },
      },
    },
  })
  // Exhibitions that start on a later day have no visitors yet; one that starts today does.
  if (exhibition.from > 0) return
  // A quarter of the fans, rounded down: 67 gives 16.
  for (const visitor of sampleUsers(english, fans >> 2))
    addMark(context, visitor, 'go', FIRST_IDS.exhibition + i)
}
