import { listen } from './listen'

/** Network Information API. Safari lacks it. */
interface Connection extends EventTarget {
  type?: string
  saveData?: boolean
}

const connection = (): Connection | undefined =>
  (navigator as Navigator & { connection?: Connection }).connection

/** Whether the user pays for each megabyte: on mobile data, or with the browser's data saver. */
export const isMetered = (): boolean => connection()?.type === 'cellular' || Boolean(connection()?.saveData)

/** The browser's event also reports each new estimate of the speed. */
export function onMeteredChange(listener: () => void): () => void {
  let wasMetered = isMetered()
  return listen(connection(), ['change'], () => {
    if (isMetered() === wasMetered) return

    wasMetered = !wasMetered
    listener()
  })
}
