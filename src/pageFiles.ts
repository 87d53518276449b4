import type { Component } from 'vue'

type PageFile = { default: Component }

/**
 * This table names the scripts and styles of every page. It is loaded after the first screen, so that the app
 * starts as quickly with many pages as with few.
 */
const files = import.meta.glob<PageFile>(['./pages/*/*.vue', '!./pages/index/index.vue'])

const placeholder = () => import('./pages/NotBuilt.vue')

export function loadPage(path: string): Promise<PageFile> {
  const load = files[`./${path}.vue`] ?? placeholder
  return load()
}
