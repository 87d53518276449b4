import { type ComponentOptions, h } from 'vue'
import * as navigation from '@/platform/navigation'

/** Starts an app with empty pages. Call it once per test file. `behaviour` is a global mixin. */
export async function startEmptyApp(paths: string[], behaviour: ComponentOptions = {}): Promise<void> {
  const host = document.createElement('div')
  host.id = 'app'
  document.body.append(host)

  const routes = paths.map((path, index) => ({
    path,
    title: '',
    isEntry: index === 0,
    load: async () => ({ default: { render: () => h('div') } }),
  }))
  navigation
    .startApp({ render: () => h(navigation.PageStack) }, routes)
    .mixin(behaviour)
    .mount(host)
  await navigation.relaunch(`/${paths[0]}` as navigation.PageUrl)
}

/** URLs of the open pages, bottom first. */
export function urlsOfOpenPages(): string[] {
  return navigation.pages().map((page) => page.fullPath)
}
