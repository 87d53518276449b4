import type { Routes } from '../context'
import { activityRoutes } from './activities'
import { appRoutes } from './app'
import { authRoutes } from './auth'
import { credentialRoutes } from './mine/credentials'
import { blacklistRoutes } from './mine/blacklist'
import { cardRoutes } from './cards'
import { chatRoutes } from './chat'
import { choiceRoutes } from './choices'
import { commentRoutes } from './comments'
import { creatorRoutes } from './creator'
import { danmakuRoutes } from './danmaku'
import { exhibitionPageRoutes } from './exhibitionPage'
import { exhibitionRoutes } from './exhibitions'
import { fileRoutes } from './file'
import { followRoutes } from './follow'
import { groupRoutes } from './groups'
import { homepageRoutes } from './homepages'
import { homeRoutes } from './home'
import { interactionRoutes } from './interaction'
import { listingRoutes } from './listings'
import { locationRoutes } from './location'
import { mapRoutes } from './maps'
import { messageRoutes } from './message'
import { boughtRoutes } from './mine/orders'
import { ownListRoutes } from './mine/ownLists'
import { planRoutes } from './mine/plans'
import { profileRoutes } from './mine/profile'
import { publishingRoutes } from './publishing'
import { renzhengRoutes } from './renzheng'
import { reportRoutes } from './mine/reports'
import { stickerRoutes } from './mine/stickers'
import { productFormRoutes } from './productForms'
import { productRoutes } from './products'
import { reviewRoutes } from './reviews'
import { saleRoutes } from './sales'
import { searchRoutes } from './search'
import { ticketRoutes } from './mine/tickets'
import { topicRoutes } from './topics'
import { userRoutes } from './user'

export const routes: Routes[] = [
  activityRoutes,
  appRoutes,
  authRoutes,
  blacklistRoutes,
  boughtRoutes,
  credentialRoutes,
  cardRoutes,
  chatRoutes,
  choiceRoutes,
  commentRoutes,
  creatorRoutes,
  danmakuRoutes,
  exhibitionPageRoutes,
  exhibitionRoutes,
  fileRoutes,
  followRoutes,
  groupRoutes,
  homepageRoutes,
  homeRoutes,
  interactionRoutes,
  listingRoutes,
  locationRoutes,
  mapRoutes,
  messageRoutes,
  ownListRoutes,
  planRoutes,
  productFormRoutes,
  productRoutes,
  profileRoutes,
  publishingRoutes,
  renzhengRoutes,
  reportRoutes,
  reviewRoutes,
  saleRoutes,
  searchRoutes,
  stickerRoutes,
  ticketRoutes,
  topicRoutes,
  userRoutes,
]
