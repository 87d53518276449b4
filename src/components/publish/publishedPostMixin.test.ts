/*
 * Checks that `publishedPostMixin` treats a failed cover request as harmless: the picture from the
 * form stays and no toast appears.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { fakeServer } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { http } from '@/utils/request'
import { publishedPostMixin } from './publishedPostMixin'

test('a failed request for the cover shows no error after publishing', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const seen = fakeServer(() => 'no reply')
  const load = (id: string) => http.get<{ imgs: string }>('/detail', { id })
  const Page = defineComponent({
    mixins: [publishedPostMixin({ route: '/pages/info/info', load })],
    render: () => null,
  })
  const { vm } = mount(Page)
  // `showCover` sets the known picture before its request and catches the failure, so this call
  // resolves.
  await vm.showCover('7', '/static/a.png')
  expect(seen).toHaveLength(1)
  expect(vm.currentCoverImage).toBe('/static/a.png')
  expect(await shownToast()).toBe('')
})
