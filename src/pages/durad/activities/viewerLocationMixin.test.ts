/*
 * Mounts a list with both mixins and plays through a location that is refused at first and
 * permitted later. The page is shown again once before the permission is granted and twice after
 * it. The number of `currentPosition` calls tells whether a return asked for the position.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import * as location from '@/platform/location'
import { privacy } from '@/utils/privacy'
import { viewerLocationMixin } from './viewerLocationMixin'

test('distances appear once the location permission is granted later, without another prompt', async () => {
  privacy.markAgreed()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const permission = vi.spyOn(device, 'permission').mockResolvedValue('notDetermined')
  const position = vi.spyOn(location, 'currentPosition').mockRejectedValue(new Error('denied'))
  const List = defineComponent({
    mixins: [pagedListMixin, viewerLocationMixin],
    data: () => ({ postList: [] as { id: number; seenFrom?: number }[] }),
    methods: {
      // Stores the latitude that this load was sent with, so the rows reveal whether they were
      // loaded again after the location became known.
      async loadListPage(): Promise<ListPage> {
        return { rows: [{ id: 1, seenFrom: this.locationQuery().latitude }], hasMore: false }
      },
    },
    template: '<ul />',
  })
  const { vm } = mount(List)
  // The position fails here, which marks the location as missing. Without that mark, later returns
  // to the page would do nothing.
  await vm.addDistances(vm.loadData(true), () => vm.revalidateList())
  const comeBack = async () => {
    events.emit('bz:page-show')
    await flushPromises()
  }
  // The permission is still undecided, so this return stops before it asks for a position.
  await comeBack()
  expect(position).toHaveBeenCalledTimes(1)

  permission.mockResolvedValue('authorized')
  position.mockResolvedValue({ latitude: 31.2, longitude: 121.4, accuracy: 5 } as never)
  await comeBack()
  // The location is no longer missing, so this second return must not ask a third time.
  await comeBack()
  expect(vm.postList).toEqual([{ id: 1, seenFrom: 31.2 }])
  expect(position).toHaveBeenCalledTimes(2)
})
