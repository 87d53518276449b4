/** Sample pages for shared components. Run `npm run dev` and open "/src/dev/"; they aren't in the build. */
import { h } from 'vue'
import StatusBar from '@/components/StatusBar.vue'
import * as navigation from '@/platform/navigation'
import { networkState } from '@/utils/offline/networkState'
import { privacy } from '@/utils/privacy'
import '@/styles/index.css'

const samples = import.meta.glob<{ default: object }>('./*.vue')
const routes = Object.entries(samples).map(([file, load]) => ({
  path: `dev/${file.slice(2, -4)}`,
  title: '',
  load,
}))

const contents = {
  render: () =>
    routes.map(({ path }) =>
      h(
        'button',
        { class: 'button-secondary', onClick: () => navigation.push(navigation.toPageUrl(path)!) },
        path.slice(4),
      ),
    ),
}

privacy.markAgreed()
networkState.initNet()
navigation
  .startApp({ render: () => h(navigation.PageStack) }, [
    { path: 'dev', title: '', isEntry: true, load: async () => ({ default: contents }) },
    ...routes,
  ])
  .component('status-bar', StatusBar)
  .mount('#app')
