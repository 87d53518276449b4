import { authApi } from './auth'
import { cardRainApi } from './cards'
import { chatApi } from './chat'
import { creatorApi } from './creator'
import { exhibitionApi } from './exhibition'
import { fileApi } from './file'
import { groupApi } from './groupTours'
import { homeApi } from './home'
import { messageApi } from './message'
import { qiyehaoApi } from './qiyehao'
import { searchApi } from './search'
import { userApi } from './user'
import { visaApi } from './visa'

/** Most API objects in one. Pages import single ones instead, so that they load only what they need. */
export const api = {
  auth: authApi,
  chat: chatApi,
  cardRain: cardRainApi,
  message: messageApi,
  user: userApi,
  file: fileApi,
  creator: creatorApi,
  search: searchApi,
  qiyehao: qiyehaoApi,
  exhibition: exhibitionApi,
  group: groupApi,
  visa: visaApi,
  home: homeApi,
}
