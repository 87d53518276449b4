import type { blacklist } from '../server/services/accounts/blacklist'
import type { publicRecord } from '../server/services/accounts/homepage'
import type { ownSettings } from '../server/services/accounts/ownSettings'
import type { listPeople, recommendPeople, searchPeople } from '../server/services/accounts/people'
import type { ownProfile } from '../server/services/accounts/profiles'
import type { listStickers } from '../server/services/accounts/stickers'
import type { ownRecord } from '../server/services/accounts/users'
import type { listBuddies, listBuddyOffers } from '../server/services/activities/buddies'
import type { activityDetail } from '../server/services/activities/detail'
import type { listActivities } from '../server/services/activities/lists'
import type { listParticipants } from '../server/services/activities/participants'
import type { saveActivity } from '../server/services/activities/publishing'
import type { signUp } from '../server/services/activities/signUp'
import type {
  userActivityPage,
  signedUpActivities,
  activityPageSettings,
} from '../server/services/activities/trail'
import type { activityTags, activityType } from '../server/services/activities/types'
import type { matchingStats } from '../server/services/cards/stats'
import type { levelOfUser } from '../server/services/cards/level'
import type { matchDetail } from '../server/services/cards/matching'
import type { exchangedCards, receivedCards, sentCards } from '../server/services/cards/lists'
import type { cardStatus } from '../server/services/cards/requests'
import type { listInvitable, listRemovable } from '../server/services/chats/groupMembers'
import type { groupAccess, groupInfo, listMembers } from '../server/services/chats/groups'
import type { readMessages } from '../server/services/chats/history'
import type { memberSettings } from '../server/services/chats/memberSettings'
import type { searchChat, searchChats, searchGroups } from '../server/services/chats/messageSearch'
import type { listSessions } from '../server/services/chats/sessions'
import type { choiceTree, choicesBelow, choicesOf } from '../server/services/choices'
import type { listComments } from '../server/services/content/commentList'
import type { listDanmaku } from '../server/services/content/danmaku'
import type { postsOfFollowed, newestPosts, recommendPosts } from '../server/services/content/homeFeed'
import type { draftsOf, favouritesOrHistory } from '../server/services/content/ownLists'
import type { postDetail } from '../server/services/content/postDetail'
import type { listReviews } from '../server/services/content/reviews'
import type { searchContent } from '../server/services/content/search'
import type { listTopics, searchTopics, topicDetail, topicsNear } from '../server/services/content/topics'
import type { worksOf } from '../server/services/content/works'
import type { dashboard, fansAnalysis, overview } from '../server/services/creator/stats'
import type { mostLikedPosts, ownWorks } from '../server/services/creator/works'
import type { enterpriseDashboard, ownActivities, ownListings } from '../server/services/enterprise/listings'
import type { citiesWithExhibitions } from '../server/services/exhibitions/cities'
import type { exhibitionDetail } from '../server/services/exhibitions/detail'
import type {
  exhibitionsBy,
  exhibitionsNear,
  filteredExhibitions,
  ongoing,
  ranking,
  recommendExhibitions,
  similarExhibitions,
  upcoming,
} from '../server/services/exhibitions/lists'
import type { plans } from '../server/services/exhibitions/plans'
import type { viewedExhibitions } from '../server/services/exhibitions/viewed'
import type { unreadNotices } from '../server/services/notices'
import type { bookingDetail, bookings, boughtOrders, orderDetail } from '../server/services/orders/bought'
import type { listTickets, ticketDetail } from '../server/services/orders/tickets'
import type { aftersaleOrders, soldBookings, soldOrders, soldSignUps } from '../server/services/orders/sold'
import type { citiesOf, reverseGeocode, provinces } from '../server/services/places'
import type { productDetail, productDescription } from '../server/services/products/detail'
import type { newestProducts, productsBy, recommendProducts } from '../server/services/products/lists'
import type { createOrder } from '../server/services/products/orders'
import type {
  productForm,
  saveProduct,
  submitProduct,
  withdrawProduct,
} from '../server/services/products/publishing'
import type { listSkus } from '../server/services/products/skus'
import type { trendingSearches, searchHistory } from '../server/services/searches'
import type { activityApi } from '@/api/activity'
import type { cardRainApi } from '@/api/cards'
import type { chatApi } from '@/api/chat'
import type { creatorApi } from '@/api/creator'
import type { danmakuApi } from '@/api/danmaku'
import type { exhibitionApi } from '@/api/exhibition'
import type { exhibitionListApi } from '@/api/exhibitionLists'
import type { groupApi } from '@/api/groupTours'
import type { homeApi } from '@/api/home'
import type {
  fetchUserExpoHistory,
  getMineProductList,
  getMineUserInfo,
  getMineWorks,
  getMineZhanList,
} from '@/api/homepage'
import type { locationApi } from '@/api/location'
import type { messageApi } from '@/api/message'
import type {
  getBlacklist,
  getCollectList,
  getDictChildren,
  getDictList,
  getDraftList,
  getMineProfile,
  getMineSettings,
  getPlanList,
  getProvinceCities,
  getProvinces,
  getStickerList,
} from '@/api/mine'
import type { orderApi } from '@/api/orders'
import type { productApi } from '@/api/products'
import type { qiyehaoApi } from '@/api/qiyehao'
import type { searchApi } from '@/api/search'
import type { ticketApi } from '@/api/ticket'
import type { topicsApi } from '@/api/topics'
import type { userApi } from '@/api/user'

/** The data that an API call returns in the app. */
type ExpectedData<Call> = Call extends (...args: never[]) => Promise<{ data: infer Data }> ? Data : never

/** Compiles only if the server's function returns the type that the app's call expects. */
type Fits<
  _Service extends (...args: never[]) => ExpectedData<Call> | Promise<ExpectedData<Call>>,
  Call,
> = true

/** Type of the reply to users with access. Others get one without the content, which isn't compared. */
type FullReply<Service extends (...args: never[]) => unknown> = () => OrUnknown<
  Extract<ReturnType<Service>, { content: unknown } | { info: unknown }>
>

/** Replaces `never`, which would match every type. */
type OrUnknown<Reply> = [Reply] extends [never] ? unknown : Reply

/** Makes optional fields required, so that their names are compared as well. */
type AllFields<Service extends (...args: never[]) => unknown> = () => Required<ReturnType<Service>>

/**
 * Compile-time contract test between server and app. Each line pairs the function behind a route with the app's call
 * for it, and compiles only if their types match.
 */
export type ApiContract = [
  Fits<typeof listActivities, typeof activityApi.getList>,
  Fits<typeof activityDetail, typeof activityApi.getDetail>,
  Fits<typeof activityType, typeof activityApi.getCategory>,
  Fits<typeof activityTags, typeof activityApi.getTabs>,
  Fits<typeof listBuddies, typeof activityApi.getBuddies>,
  Fits<typeof listBuddyOffers, typeof activityApi.getOffers>,
  Fits<typeof listParticipants, typeof activityApi.getParticipants>,
  Fits<typeof signUp, typeof activityApi.signUp>,
  Fits<typeof ownActivities, typeof activityApi.getMine>,
  Fits<typeof saveActivity, typeof activityApi.save>,
  Fits<typeof userActivityPage, typeof activityApi.getProfilePage>,
  Fits<typeof signedUpActivities, typeof activityApi.getHistory>,
  Fits<typeof activityPageSettings, typeof activityApi.getTrailSettings>,
  Fits<typeof matchingStats, typeof cardRainApi.getStat>,
  Fits<typeof matchDetail, typeof cardRainApi.getMatch>,
  Fits<typeof levelOfUser, typeof cardRainApi.getLevel>,
  Fits<typeof listSessions, typeof chatApi.getSessions>,
  Fits<typeof readMessages, typeof chatApi.getMessagesAfter>,
  Fits<typeof searchChat, typeof chatApi.searchMessages>,
  Fits<typeof searchChats, typeof chatApi.searchAllMessages>,
  Fits<typeof searchGroups, typeof chatApi.searchGroups>,
  Fits<typeof groupAccess, typeof chatApi.checkJoinGroup>,
  Fits<typeof groupInfo, typeof chatApi.getGroupManage>,
  Fits<typeof listMembers, typeof chatApi.getGroupMembers>,
  Fits<typeof listInvitable, typeof chatApi.getAddableMembers>,
  Fits<typeof listRemovable, typeof chatApi.getRemovableMembers>,
  Fits<typeof memberSettings, typeof chatApi.getMemberSettings>,
  Fits<typeof receivedCards, typeof chatApi.getReceivedCards>,
  Fits<typeof sentCards, typeof chatApi.getSentCards>,
  Fits<typeof exchangedCards, typeof chatApi.getExchangeCards>,
  Fits<typeof cardStatus, typeof chatApi.getCardStatus>,
  Fits<typeof listComments, typeof homeApi.getComments>,
  Fits<typeof listDanmaku, typeof danmakuApi.list>,
  Fits<typeof dashboard, typeof creatorApi.getDashboard>,
  Fits<typeof mostLikedPosts, typeof creatorApi.getHotWorks>,
  Fits<typeof overview, typeof creatorApi.getOverview>,
  Fits<typeof ownWorks, typeof creatorApi.getWorksAnalysis>,
  Fits<typeof fansAnalysis, typeof creatorApi.getFansAnalysis>,
  Fits<FullReply<typeof exhibitionDetail>, typeof exhibitionApi.getDetail>,
  Fits<typeof similarExhibitions, typeof exhibitionApi.getRecommend>,
  Fits<typeof listReviews, typeof exhibitionApi.getReviews>,
  Fits<typeof ranking, typeof exhibitionListApi.getRanking>,
  Fits<typeof recommendExhibitions, typeof exhibitionListApi.getRecommended>,
  Fits<typeof ongoing, typeof exhibitionListApi.getOngoing>,
  Fits<typeof upcoming, typeof exhibitionListApi.getUpcoming>,
  Fits<typeof exhibitionsNear, typeof exhibitionListApi.getInCity>,
  Fits<typeof filteredExhibitions, typeof exhibitionListApi.getFiltered>,
  Fits<typeof choiceTree, typeof exhibitionListApi.getRegions>,
  Fits<typeof citiesWithExhibitions, typeof exhibitionListApi.getCities>,
  Fits<typeof recommendPosts, typeof homeApi.getFeed>,
  Fits<typeof newestPosts, typeof homeApi.getQuestions>,
  Fits<typeof postsOfFollowed, typeof homeApi.getFollowed>,
  Fits<FullReply<typeof postDetail>, typeof homeApi.getDetail>,
  Fits<typeof worksOf, typeof getMineWorks>,
  Fits<typeof exhibitionsBy, typeof getMineZhanList>,
  Fits<typeof productsBy, typeof getMineProductList>,
  Fits<typeof viewedExhibitions, typeof fetchUserExpoHistory>,
  Fits<typeof ownRecord, typeof getMineUserInfo>,
  Fits<typeof publicRecord, typeof userApi.getUserInfo>,
  Fits<typeof reverseGeocode, typeof locationApi.reverseGeocode>,
  Fits<typeof unreadNotices, typeof messageApi.getStats>,
  Fits<typeof draftsOf, typeof getDraftList>,
  Fits<typeof favouritesOrHistory, typeof getCollectList>,
  Fits<typeof plans, typeof getPlanList>,
  Fits<typeof ownSettings, typeof getMineSettings>,
  Fits<typeof ownProfile, typeof getMineProfile>,
  Fits<typeof choicesOf, typeof getDictList>,
  Fits<typeof choicesBelow, typeof getDictChildren>,
  Fits<typeof provinces, typeof getProvinces>,
  Fits<typeof citiesOf, typeof getProvinceCities>,
  Fits<typeof listStickers, typeof getStickerList>,
  Fits<typeof blacklist, typeof getBlacklist>,
  Fits<typeof boughtOrders, typeof orderApi.getOrders>,
  Fits<typeof orderDetail, typeof orderApi.getOrder>,
  Fits<typeof bookings, typeof orderApi.getBookings>,
  Fits<typeof bookingDetail, typeof orderApi.getBooking>,
  Fits<typeof recommendProducts, typeof productApi.getRecommended>,
  Fits<typeof newestProducts, typeof productApi.getVisas>,
  Fits<FullReply<typeof productDetail>, typeof productApi.getDetail>,
  Fits<typeof listSkus, typeof groupApi.getSkus>,
  Fits<typeof createOrder, typeof groupApi.createOrder>,
  Fits<typeof saveProduct, typeof groupApi.save>,
  Fits<
    AllFields<typeof productForm>,
    () => Promise<{ data: Required<ExpectedData<typeof groupApi.getDetail>> }>
  >,
  Fits<typeof productDescription, typeof groupApi.getPublicDetail>,
  Fits<typeof enterpriseDashboard, typeof qiyehaoApi.getDashboard>,
  Fits<typeof ownListings, typeof qiyehaoApi.getProducts>,
  Fits<typeof submitProduct, typeof qiyehaoApi.submitProduct>,
  Fits<typeof withdrawProduct, typeof qiyehaoApi.withdrawProduct>,
  Fits<typeof soldOrders, typeof qiyehaoApi.getSoldOrders>,
  Fits<typeof aftersaleOrders, typeof qiyehaoApi.getAftersaleOrders>,
  Fits<typeof soldBookings, typeof qiyehaoApi.getPublisherBookOrders>,
  Fits<typeof soldSignUps, typeof qiyehaoApi.getActivityOrders>,
  Fits<typeof searchContent, typeof searchApi.search>,
  Fits<typeof searchPeople, typeof searchApi.searchUsers>,
  Fits<typeof trendingSearches, typeof searchApi.getHotKeywords>,
  Fits<typeof searchHistory, typeof searchApi.getHistory>,
  Fits<typeof searchTopics, typeof searchApi.findTopics>,
  Fits<typeof listTickets, typeof ticketApi.getTickets>,
  Fits<typeof ticketDetail, typeof ticketApi.getTicket>,
  Fits<typeof listTopics, typeof topicsApi.getTop>,
  Fits<typeof topicsNear, typeof topicsApi.getNearby>,
  Fits<typeof topicDetail, typeof topicsApi.getTopic>,
  Fits<typeof listPeople, typeof userApi.getFriends>,
  Fits<typeof recommendPeople, typeof userApi.getRecommendUsers>,
]
