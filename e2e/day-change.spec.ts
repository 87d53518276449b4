/*
 * Opens a list, lets two days pass while the page is in the background, and checks that ended
 * items go while the others stay. `openList` creates the items relative to the server's clock, and
 * `returnAfterTwoDays` moves that clock and the browser's before it hides and shows the page.
 */
import { expect, type Page } from '@playwright/test'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { addContent, addUser } from '../server/db/seed/insert'
import { KIND, type Kind } from '../server/services/content/kinds'
import { hideAndShowPage } from './support/hideAndShowPage'
import { logInAsNewUser, type OwnServer, test } from './support/ownServer'

/** Opens a list of 30 items, of which the first two end within an hour. */
async function openList(page: Page, server: OwnServer, kind: Kind, path: string): Promise<void> {
  await logInAsNewUser(page, server, '林小舟')
  const [user_id, now] = [addUser(server.context), server.context.now()]
  for (let i = 1; i <= 30; i++) {
    // Item 1 started 47 hours ago and item 30 18 hours ago, so all are running and no two start
    // together. After two days, items 1 and 2 have ended and the others have three days left.
    const times = { start_at: now - 2 * DAY_MS + i * HOUR_MS, end_at: now + (i > 2 ? 5 * DAY_MS : HOUR_MS) }
    addContent(server.context, { kind, user_id, title: `第${i}场`, ...times })
  }
  await page.goto(`/#/${path}`)
}

async function returnAfterTwoDays(page: Page, server: OwnServer): Promise<void> {
  // Both clocks have to move, or the page and the server would disagree about the date.
  server.clock.aheadMs = 2 * DAY_MS
  await page.clock.setSystemTime(Date.now() + 2 * DAY_MS)
  await hideAndShowPage(page)
}

const titled = (page: Page, i: number) =>
  page.getByText(`第${i}场`, { exact: true }).filter({ visible: true })

test('after two days in the background the page of current exhibitions no longer shows ended ones', async ({
  page,
  server,
}) => {
  await openList(page, server, KIND.exhibition, 'pages/durad/zhan_today')
  await expect(titled(page, 2)).toBeVisible()
  await returnAfterTwoDays(page, server)
  await expect(titled(page, 2)).toHaveCount(0)
  await expect(titled(page, 3)).toBeVisible()
})

test('ended activities disappear from the list without moving the visible rows', async ({ page, server }) => {
  await openList(page, server, KIND.activity, 'pages/durad/active')
  await titled(page, 8).evaluate((element) => element.scrollIntoView())
  const row = titled(page, 10)
  await expect(row).toBeInViewport()
  // Item 2 is rendered although it is scrolled out of view, so the later count of 0 shows that it
  // was removed.
  await expect(titled(page, 2)).toHaveCount(1)
  const place = (await row.boundingBox())!.y

  await returnAfterTwoDays(page, server)
  await expect(titled(page, 2)).toHaveCount(0)
  // Two rows vanish above this one, so the scroll position must make up for their height. The
  // tolerance allows for rounding.
  await expect.poll(async () => Math.abs((await row.boundingBox())!.y - place)).toBeLessThan(2)
})
