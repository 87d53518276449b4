import { versionCode } from '../../../package.json'
import type { Context } from '../../context'
import { addChoices } from './choices'
import { addActivities } from './activities/addActivities'
import { addActivityGroups } from './activities/addGroups'
import { addTickets } from './activities/addTickets'
import { addCardRequests } from './chats/addCardRequests'
import { addChats } from './chats/addChats'
import { addNotices } from './chats/addNotices'
import { addExhibitions } from './exhibitions/addExhibitions'
import { addVideoFiles } from './videoFiles'
import { addPicture } from './insert'
import { addDrafts } from './mine/addDrafts'
import { addStats } from './mine/addStats'
import { addHistory } from './mine/addHistory'
import { addOfflineListings } from './mine/offlineListings'
import { recordDemoData } from './shiftDates'
import { addPeople, ACCOUNT_IDS } from './people'
import { allPictures, documents } from './pictures'
import { addComments } from './posts/addComments'
import { addPosts, addQuestions, addVideos } from './posts/addPosts'
import { addSearches, addTopics } from './posts/addTopics'
import { addBookings, addOrders, addSales } from './products/addOrders'
import { addProducts } from './products/addProducts'
import { addReviews } from './products/addReviews'

/** The demo data by subject. Each step may refer to rows of the steps above it. */
const STEPS: ((context: Context) => void)[] = [
  addConfig,
  addChoices,
  addPeople,
  addVideoFiles,
  addExhibitions,
  addPosts,
  addQuestions,
  addVideos,
  addTopics,
  addComments,
  addProducts,
  addActivities,
  addReviews,
  addChats,
  addOrders,
  addSales,
  addBookings,
  addTickets,
  addActivityGroups,
  addNotices,
  addCardRequests,
  addDrafts,
  addOfflineListings,
  addHistory,
  addStats,
  addSearches,
  addPictures,
  recordDemoData,
]

/**
 * Fills a new database in one transaction: with the demo data, or only with the lists from which users choose.
 * Returns false if the database wasn't empty.
 */
export function seedNewDatabase(context: Context, withDemo: boolean): boolean {
  const { db } = context
  if (db.value('SELECT 1 FROM users') || db.value('SELECT 1 FROM dics')) return false
  db.transaction(() => {
    ;(withDemo ? addDemoData : addChoices)(context)
    // Phones get this version from the website: `npm run package-update` only offers them later ones.
    db.run("UPDATE config SET value = ? WHERE key = 'firstVersionCode'", String(versionCode))
  })
  return true
}

/** Adds all demo data. Pictures are only registered: `drawDemoPicture` draws them later. */
export function addDemoData(context: Context): void {
  for (const add of STEPS) add(context)
}

function addConfig({ db }: Context): void {
  db.insert('config', {
    key: 'place',
    value: { province: '上海市', city: '上海市', latitude: 31.23, longitude: 121.47 },
  })
}

function addPictures(context: Context): void {
  const { db } = context
  const stored = new Set(db.column<string>('SELECT key FROM files'))
  const documentKeys = new Set(Object.values(documents).map(({ key }) => key))
  for (const picture of allPictures())
    if (documentKeys.has(picture.key)) addPicture(context, ACCOUNT_IDS.newcomer, picture, { private: 1 })
    else if (!stored.has(picture.key)) addPicture(context, ACCOUNT_IDS.main, picture)
}
