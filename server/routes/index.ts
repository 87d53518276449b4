/*
 * Gathers the route functions of the areas of the API into one list. Each entry has the type
 * Routes: a function that gets the app and the shared context and declares its endpoints on the
 * app. Importing a module here therefore declares nothing yet; that happens when its function is
 * called. The storage routes, whose replies have another format, are not in this list.
 */
import type { Routes } from '../context'
import { activityRoutes } from './activities/activity'
import { appRoutes } from './app/app'
import { authRoutes } from './accounts/auth'
import { credentialRoutes } from './accounts/credentials'
import { blacklistRoutes } from './accounts/blacklist'
import { cardRoutes } from './cards/cards'
import { chatRoutes } from './chats/chat'
import { choiceRoutes } from './app/choices'
import { commentRoutes } from './content/comments'
import { creatorRoutes } from './creator/creator'
import { danmakuRoutes } from './content/danmaku'
import { exhibitionRoutes } from './exhibitions/exhibition'
import { exhibitionListRoutes } from './exhibitions/exhibitionLists'
import { fileRoutes } from './files/file'
import { followRoutes } from './content/follow'
import { groupRoutes } from './chats/groups'
import { homepageRoutes } from './accounts/homepage'
import { homeRoutes } from './content/home'
import { interactionRoutes } from './content/interaction'
import { listingRoutes } from './enterprise/listings'
import { locationRoutes } from './maps/location'
import { mapRoutes } from './maps/map'
import { noticeRoutes } from './chats/message'
import { orderRoutes } from './orders/orders'
import { ownListRoutes } from './content/ownLists'
import { planRoutes } from './exhibitions/plans'
import { profileRoutes } from './accounts/profile'
import { publishingRoutes } from './content/publishing'
import { verificationRoutes } from './accounts/verification'
import { reportRoutes } from './accounts/report'
import { stickerRoutes } from './accounts/stickers'
import { productFormRoutes } from './products/productForms'
import { productRoutes } from './products/products'
import { reviewRoutes } from './content/reviews'
import { saleRoutes } from './enterprise/sales'
import { searchRoutes } from './content/search'
import { ticketRoutes } from './activities/ticket'
import { topicRoutes } from './content/topics'
import { userRoutes } from './accounts/user'

/**
 * A new group of routes needs both an import above and an entry here. The entries are sorted by
 * name, and the sequence doesn't decide which route answers a request, because Fastify's router
 * prefers a fixed path segment to a parameter whatever was declared first. Two entries must not
 * declare the same method and path, though: Fastify throws on such a duplicate, and the server
 * would not start.
 */
export const routes: Routes[] = [
  activityRoutes,
  appRoutes,
  authRoutes,
  blacklistRoutes,
  cardRoutes,
  chatRoutes,
  choiceRoutes,
  commentRoutes,
  creatorRoutes,
  credentialRoutes,
  danmakuRoutes,
  exhibitionListRoutes,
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
  noticeRoutes,
  orderRoutes,
  ownListRoutes,
  planRoutes,
  productFormRoutes,
  productRoutes,
  profileRoutes,
  publishingRoutes,
  reportRoutes,
  reviewRoutes,
  saleRoutes,
  searchRoutes,
  stickerRoutes,
  ticketRoutes,
  topicRoutes,
  userRoutes,
  verificationRoutes,
]
