import { http } from '@/utils/request'
import type { Activity, Exhibition, Page, Post, Product, Topic, User } from './records'

export type SearchResult = Post | Exhibition | Product | Activity

export interface SearchPage extends Page<SearchResult> {
  /** If nothing is found: the other types that have results. */
  otherTypes?: number[]
}

/** "/open/api/search" */
export const searchApi = {
  /** `type`: 0 all posts, 1 exhibitions, 2 tours, 3 visas, 4 activities, 5 videos, 6 picture posts, 7 questions. */
  search: (keyword: string, type: number, page: number) =>
    http.get<SearchPage>('/open/api/search', { keyword, type, page }),

  searchPosts: (keyword: string, page: number) =>
    http.get<Page<Post>>('/open/api/search/posts', { keyword, page }),

  searchUsers: (keyword: string, page: number) =>
    http.get<Page<User>>('/open/api/search/users', { keyword, page }),

  searchExhibitions: (keyword: string, page: number) =>
    http.get<Page<Exhibition>>('/open/api/search/exhibitions', { keyword, page }),

  getHotKeywords: (limit: number) => http.get<string[]>('/open/api/search/hot', { limit }),

  getHistory: (limit: number) => http.get<string[]>('/open/api/search/history', { limit }),

  clearHistory: () => http.delete<null>('/open/api/search/history'),

  /** Trending topics, or search results for a keyword. */
  getHotTopics: (limit: number, keyword?: string) =>
    http.get<Topic[]>('/open/api/search/topics', { limit, keyword }),

  /** Looks up a topic tapped in a text, as `findUsers` does for mentions. The caller shows errors. */
  findTopics: (keyword: string) =>
    http.get<Topic[] | Page<Topic>>('/open/interaction/talks/search', { keyword }, { silent: true }),

  findUsers: (keyword: string) =>
    http.get<User[] | Page<User>>(
      '/open/api/search/users',
      { keyword, page: 1, pageSize: 10 },
      { silent: true },
    ),
}
