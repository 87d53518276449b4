import type { Plugin } from 'vite'
import { pictures } from '../../src/static/pictures.ts'
import { drawPicture } from './draw.ts'

/** Icons in the bars of the home page. */
const HOME_ICONS = ['indexsearch', 'ico_cur', 'ico_home', 'ico_find', 'ico_message', 'ico_mine'].map(
  (name) => `/static/img/${name}.png`,
)

/** Inlines `HOME_ICONS` into the scripts as data URLs: separate requests would delay the first posts. */
export function inlineIcons(): Plugin {
  const dataUrls = new Map<string, string>()

  return {
    name: 'inline-icons',
    apply: 'build',

    async buildStart() {
      for (const name of HOME_ICONS) {
        const file = await drawPicture(name, pictures[name])
        dataUrls.set(name, `data:image/png;base64,${file.toString('base64')}`)
      }
    },

    transform(code) {
      const used = HOME_ICONS.filter((name) => code.includes(name))
      if (!used.length) return

      const inlined = used.reduce((text, name) => text.replaceAll(name, dataUrls.get(name)!), code)
      return { code: inlined, map: null }
    },
  }
}
