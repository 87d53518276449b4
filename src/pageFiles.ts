import type { Component } from 'vue'

type PageFile = { default: Component }

/**
 * Code splitting: the chunks of all pages except the home page. This list is a chunk as well, so that more pages don't
 * slow down the start.
 */
const files = import.meta.glob<PageFile>(['./pages/*/*.vue', '!./pages/index/index.vue'])

export const loadPage = (path: string): Promise<PageFile> => files[`./${path}.vue`]()
