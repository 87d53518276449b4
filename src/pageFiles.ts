import type { Component } from 'vue'

type PageFile = { default: Component }

/**
 * This table names the scripts and styles of every page. It is loaded after the first screen, so that the app
 * starts as quickly with many pages as with few.
 */
const files = import.meta.glob<PageFile>(['./pages/*/*.vue', '!./pages/index/index.vue'])

export const loadPage = (path: string): Promise<PageFile> => files[`./${path}.vue`]()
