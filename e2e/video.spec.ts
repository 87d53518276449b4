import { expect, type Page, test } from '@playwright/test'
import { enter } from './support/login'
import { drag } from './support/touch'

const title = (page: Page) => page.getByRole('main').last().getByRole('heading')

/** As a viewer does: by a tap on a card, which also lets films begin with sound. */
async function openVideo(page: Page, place: number): Promise<void> {
  await page.goto('/')
  await page.getByRole('navigation').getByText('视频', { exact: true }).tap()
  await page
    .getByRole('article')
    .filter({ visible: true, hasText: '00:24' })
    .nth(place)
    .getByRole('button')
    .first()
    .tap()
}

const swipeUp = (page: Page) => drag(page, { x: 200, y: 600 }, { x: 200, y: 400 })

/** Where each film is that plays, in s. */
const playing = (page: Page) =>
  page
    .locator('video')
    .evaluateAll((films: HTMLVideoElement[]) =>
      films.filter((film) => !film.paused).map((film) => film.currentTime),
    )

/** A page that has just opened takes no touch yet. */
const expectToPlay = (page: Page) =>
  expect.poll(async () => (await playing(page)).map((seconds) => seconds > 0.3)).toEqual([true])

test('a video begins at the tap, a swipe leads to the next, and on the way out it is silent', async ({
  page,
}) => {
  await enter(page)
  await openVideo(page, 0)
  await expect(title(page)).toHaveText('六十秒，带你走完一整个馆')
  await expectToPlay(page)

  await swipeUp(page)
  await expect(title(page)).toHaveText('小熊上班第一天')
  await expectToPlay(page)

  await page.getByRole('button', { name: '搜索' }).tap()
  await expect(page).toHaveURL(/search/)
  expect(await playing(page)).toEqual([])
})
