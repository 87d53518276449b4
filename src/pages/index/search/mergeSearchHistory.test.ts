/*
 * Checks the order, trimming, deduplication, removal and length limit of the merged search
 * history.
 */
import { expect, test } from 'vitest'
import { mergeSearchHistory, type ServerWord } from './mergeSearchHistory'

/**
 * `numbered('b', 3)` gives b0, b1 and b2.
 */
const numbered = (name: string, count: number): string[] =>
  Array.from({ length: count }, (_, i) => `${name}${i}`)

// In the last case, 15 + 15 words are cut to 20, so b0 to b4 remain. Words of the device come
// first and are kept.
test.each<{ local: string[]; server: ServerWord[]; removed?: string[]; shown: string[] }>([
  { local: ['展会', '签证'], server: ['签证', '活动'], shown: ['展会', '签证', '活动'] },
  { local: ['展会'], server: [{ keyword: ' 展会 ' }, { title: '茶' }, {}, null, ' '], shown: ['展会', '茶'] },
  { local: ['茶'], server: ['展会', '签证'], removed: ['展会 '], shown: ['茶', '签证'] },
  {
    local: numbered('a', 15),
    server: numbered('b', 15),
    shown: [...numbered('a', 15), ...numbered('b', 5)],
  },
])(
  '$local on the device and $server on the server are merged into $shown',
  ({ local, server, removed = [], shown }) => {
    expect(mergeSearchHistory(local, server, removed)).toEqual(shown)
  },
)
