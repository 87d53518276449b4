import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { emitUpdateProgress } from '@/utils/updater/progressEvent'
import { fileSizeText, speedText } from './texts'
import UpdateProgress from './UpdateProgress.vue'

test('the percentage counts up to the progress, and a restart stops the count', async () => {
  vi.useFakeTimers()
  const overlay = mount(UpdateProgress)
  emitUpdateProgress({ type: 'show' })
  emitUpdateProgress({ type: 'progress', percent: 40, downloadedSize: 1536, totalSize: 5242880 })
  vi.advanceTimersByTime(150)
  await overlay.vm.$nextTick()
  expect(Number(overlay.find('.figure').text().slice(0, -1))).toBeGreaterThan(10)
  expect(overlay.find('[role=progressbar]').attributes('aria-valuenow')).toBe('40')
  expect(overlay.find('.meta').text()).toBe('0 KB/s · 1.5 KB / 5.00 MB')

  emitUpdateProgress({ type: 'show' })
  vi.advanceTimersByTime(500)
  await overlay.vm.$nextTick()
  expect(overlay.find('.figure').text()).toBe('0%')
  vi.useRealTimers()
})

test('the percentage keeps up with many small steps', async () => {
  vi.useFakeTimers()
  const overlay = mount(UpdateProgress)
  emitUpdateProgress({ type: 'show' })
  for (let percent = 0; percent < 30; percent += 0.3) {
    emitUpdateProgress({ type: 'progress', percent })
    vi.advanceTimersByTime(16)
  }
  await overlay.vm.$nextTick()
  expect(parseInt(overlay.find('.figure').text())).toBeGreaterThan(22)
  vi.useRealTimers()
})

test('an overlay that is mounted late shows the current state', async () => {
  emitUpdateProgress({ type: 'show', title: '正在下载更新' })
  emitUpdateProgress({ type: 'progress', percent: 20 })
  emitUpdateProgress({ type: 'status', phase: 'installing' })
  const overlay = mount(UpdateProgress, { global: { stubs: { transition: true } } })
  expect(overlay.text()).toContain('正在安装更新')
})

test('a failure offers a retry, and the overlay hides before it starts', async () => {
  const overlay = mount(UpdateProgress, { global: { stubs: { transition: true } } })
  const onRetry = vi.fn(() => expect(overlay.vm.visible).toBe(false))
  emitUpdateProgress({ type: 'show', onRetry })
  emitUpdateProgress({ type: 'error' })
  await overlay.vm.$nextTick()
  expect(overlay.text()).toContain('下载出错，请检查网络后重试')
  await overlay.findAll('button')[1]!.trigger('click')
  expect(onRetry).toHaveBeenCalledOnce()
})

test.each([
  { text: fileSizeText(0), shown: '0 B' },
  { text: fileSizeText(1536), shown: '1.5 KB' },
  { text: speedText(2097152), shown: '2.00 MB/s' },
])('a size or speed is shown as "$shown"', ({ text, shown }) => expect(text).toBe(shown))
