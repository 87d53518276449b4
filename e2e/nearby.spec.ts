/*
 * Checks when the page of nearby things loads: once location access is granted, once the network
 * returns, and with a fallback if the user's city has no activities. The tests set position,
 * permission and connection from outside, and then expect the page to react without a reload.
 * Three entries of each kind show that loading is complete.
 */
import { expect, type Page, test } from '@playwright/test'
import { skipOnboarding } from './support/login'
import { cutNetwork } from './support/network'
import { setLocationPermission } from './support/position'

const SHANGHAI = { latitude: 31.2304, longitude: 121.4737 }

const near = (page: Page, kind: string) => page.getByRole('main').getByRole('button', { name: kind })

test('without location access the page explains how to allow it, and loads as soon as the user does', async ({
  page,
  context,
}) => {
  // Has to come before the page is opened, so that it meets the denied state from the start.
  await setLocationPermission(page, 'denied')
  await skipOnboarding(page)
  await page.goto('/')
  await page.getByRole('button', { name: '附近', exact: true }).tap()
  await expect(page.getByText('未开启定位权限')).toBeVisible()
  await page.getByRole('button', { name: '去开启权限' }).tap()
  await expect(page.getByText('请在浏览器的网站设置中允许定位')).toBeVisible()
  await expect(near(page, '附近展会')).toHaveCount(0)

  // The position is set before the permission, since the page may ask for it as soon as access is
  // granted.
  await context.setGeolocation(SHANGHAI)
  await setLocationPermission(page, 'granted')
  await expect(near(page, '附近展会')).toHaveCount(3)
  await expect(near(page, '附近话题')).toHaveCount(3)
  await expect(near(page, '附近活动')).toHaveCount(3)

  await page.getByRole('button', { name: '活动', exact: true }).tap()
  await near(page, '附近活动').first().tap()
  await expect(page).toHaveURL(/activeinfo\?id=\d+$/)
  await page.goBack()
  await page.getByRole('button', { name: '话题', exact: true }).tap()
  await near(page, '附近话题').first().tap()
  await expect(page.getByRole('heading', { name: /^#.+#/ }).first()).toBeVisible()
})

test('offline, the page says so, and loads when the network is back', async ({ page, context }) => {
  await context.setGeolocation(SHANGHAI)
  await context.grantPermissions(['geolocation'])
  await skipOnboarding(page)
  await page.goto('/')
  const entry = page.getByRole('button', { name: '附近', exact: true })
  await entry.tap()
  // The page has loaded once while online, so the second visit shows what happens to a page that
  // is left and entered again without a network.
  await expect(near(page, '附近展会')).toHaveCount(3)
  await page.getByRole('button', { name: '发现', exact: true }).tap()
  const restore = await cutNetwork(page)
  await entry.tap()
  await expect(page.getByText('当前网络不可用')).toBeVisible()
  await restore()
  await expect(near(page, '附近展会')).toHaveCount(3)
})

test("if the user's city has no activities, the list shows those of all places", async ({
  page,
  context,
}) => {
  await context.setGeolocation({ latitude: 43.8, longitude: 87.6 })
  await context.grantPermissions(['geolocation'])
  await skipOnboarding(page)
  const queries: string[] = []
  // Registered before the page is opened, or the first request would be missed.
  page.on('request', (request) => {
    if (request.url().includes('/activity/list')) queries.push(new URL(request.url()).search)
  })
  await page.goto('/#/pages/index/nearby_huodong')
  await expect(near(page, '附近活动').first()).toBeVisible()
  // The first request asks for the city and the second one does without it. Later requests, such
  // as further pages, are ignored by the slice.
  expect(queries.slice(0, 2)).toEqual([
    expect.stringContaining('city='),
    expect.not.stringContaining('city='),
  ])
})
