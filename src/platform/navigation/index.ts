export { decodeQueryValue, pageUrl } from './address'
export { startApp } from './app'
export { default as PageStack } from './PageStack'
export {
  back,
  findRoute,
  cancelPending,
  intercept,
  isChunkLoadError,
  prefetchPage,
  pages,
  push,
  redirect,
  relaunch,
  toPageUrl,
} from './navigate'
export * from './types'
