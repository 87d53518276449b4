/*
 * Checks `unknownNames` against a tiny made-up project, so that the real guides and sources play
 * no part. `indexProject` turns four short files into an index once, and both tests read it. The
 * table compares names alone; the last test covers line numbers and unexported constants.
 */
import { expect, test } from 'vitest'
import { indexProject, unknownNames } from './guides.mjs'

/**
 * `oldestPosts` stands in a comment, which `indexProject` strips, so it must count as unknown.
 * `LISTS` is neither exported nor quoted, which makes it private to its file.
 */
const project = indexProject(
  new Map([
    [
      'server/services/feed.ts',
      "const LISTS = ['all']\nexport function newestPosts(me: number) {}\nviewerId(me)",
    ],
    ['server/routes/home.ts', "app.get('/open/home/index', home) // once by oldestPosts()"],
    ['shared/states.ts', 'export const STATES = { isPublic: 1 }'],
    ['server/settings.ts', 'env.DATA_DIR'],
  ]),
)

// `/etc/hosts` passes because its first folder is not one of the project's, while `/open/home/all`
// is looked up and fails.
test.each([
  { text: 'Call `newestPosts(viewerId(request))`.', unknown: [] },
  { text: 'Call `oldestPosts(viewerId(request))`.', unknown: ['oldestPosts'] },
  { text: '`STATES.isPublic` and `STATES.isDraft`', unknown: ['isDraft'] },
  { text: '`LISTS` in `services/feed.ts`, and the setting `DATA_DIR`', unknown: [] },
  { text: '`LISTS` (`routes/home.ts`)', unknown: ['LISTS in routes/home.ts'] },
  { text: '`server/routes`, `home.ts`, `/open/home/index` and `/etc/hosts`', unknown: [] },
  {
    text: '`server/routers`, `house.ts` and `/open/home/all`',
    unknown: ['server/routers', 'house.ts', '/open/home/all'],
  },
  { text: '```ts\nnewest(viewer(request))\n```', unknown: ['newest', 'viewer'] },
  { text: '```sh\nsystemctl start\n```\n`systemctl` and `journalctl`', unknown: ['journalctl'] },
])('in a guide with $text, these names are unknown: $unknown', ({ text, unknown }) => {
  // Drops the line number in front, as in "1: oldestPosts".
  expect(unknownNames(text, project).map((found: string) => found.replace(/^\d+: /, ''))).toEqual(unknown)
})

test('a private constant needs its file', () => {
  expect(unknownNames('first line\nAdd it to `LISTS`.', project)).toEqual([
    expect.stringMatching(/^2: LISTS /),
  ])
})
