export { decodeQueryValue, pageUrl } from './address'
export { startApp } from './app'
export { default as PageStack } from './PageStack'
export {
  back,
  findRoute,
  intercept,
  isNotLoaded,
  pages,
  push,
  redirect,
  relaunch,
  toPageUrl,
} from './navigate'
export * from './types'
