/*
 * Mounts an app whose second route fails to load, and follows that failure from the tap to the
 * toast.
 */
import { expect, test, vi } from 'vitest'
import { h } from 'vue'
import { PageStack, relaunch, startApp } from '.'

test('a tap on a button shows a toast if its page cannot be loaded', async () => {
  const page = { render: () => h('button', { onClick: () => relaunch('/pages/mine/mine') }, '返回') }
  const host = document.body.appendChild(document.createElement('div'))
  startApp({ render: () => h(PageStack) }, [
    { path: 'pages/index/index', title: '', isEntry: true, load: async () => ({ default: page }) },
    { path: 'pages/mine/mine', title: '', load: () => Promise.reject(new Error('offline')) },
  ]).mount(host)

  // Until the entry page has rendered, `querySelector` returns null and the click throws, so
  // `waitFor` tries again.
  await vi.waitFor(() => host.querySelector('button')!.click())
  await vi.waitFor(() => expect(document.body.textContent).toContain('打开失败'))
})
