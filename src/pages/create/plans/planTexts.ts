/*
 * Turns raw values into texts for display: the browsing history into its commonest category, a
 * comma list into words, and a timestamp into a Chinese date line, each function working
 * independently of the others.
 */
import { getBrowseHistory } from '@/api/mine'
import { parseMoment } from '#shared/date'

const HISTORY_SIZE = 100

/** The most frequent category of the exhibitions that the user viewed recently; empty if there is none. */
export async function loadTopBrowsedCategory(): Promise<string> {
  const reply = await getBrowseHistory('zhan', 1, HISTORY_SIZE, { silent: true })
  const counts = new Map<string, number>()
  for (const { typename1, typename2 } of reply.data?.list ?? []) {
    const name = (typename1 || typename2 || '').trim()
    if (name) counts.set(name, (counts.get(name) ?? 0) + 1)
  }
  // Without any names this is -Infinity, which equals no count, so the lookup below finds nothing
  // and gives ''.
  const most = Math.max(...counts.values())
  // A Map iterates in insertion order, so among equal counts the category met first wins.
  return [...counts].find(([, count]) => count === most)?.[0] ?? ''
}

export const splitByComma = (text = ''): string[] =>
  text
    .split(/[,，]/)
    .map((word) => word.trim())
    .filter(Boolean)

/** "2024年5月1日 星期三 09:05". Other texts stay unchanged. */
export function formatPubDate(value: string): string {
  const date = parseMoment(value)
  if (isNaN(date.getTime())) return value

  const day = `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日`
  const [hour, minute] = [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0'))
  return `${day} 星期${'日一二三四五六'[date.getDay()]} ${hour}:${minute}`
}
