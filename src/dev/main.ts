/**
 * Shows shared components by themselves, one sample page a file: `npm run dev`, then "/src/dev/?Name".
 * The built app knows nothing of it.
 */
import { h } from 'vue'
import * as navigation from '@/platform/navigation'
import { privacy } from '@/utils/privacy'
import '@/styles/index.css'

const samples = import.meta.glob<{ default: object }>('./*.vue')
const chosen = new URL(document.URL).search.slice(1) || 'DetailStates'

const routes = Object.entries(samples).map(([file, load]) => ({
  path: `dev/${file.slice(2, -4)}`,
  title: '',
  isEntry: file === `./${chosen}.vue`,
  load,
}))

privacy.markAgreed()
navigation.startApp({ render: () => h(navigation.PageStack) }, routes).mount('#app')
