import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent } from 'vue'
import TabPanes from './TabPanes.vue'
import TabRow from './TabRow.vue'

const TABS = [
  { key: 'group', text: '展团订单' },
  { key: 'visa', text: '签证订单' },
  { key: 'ticket', text: '预定门票', count: 2 },
] as const

let createdPanes: string[]

const Pane = {
  props: ['name'],
  created(this: { name: string }): void {
    createdPanes.push(this.name)
  },
  template: '<input />',
}

const Orders = defineComponent({
  components: { Pane, TabPanes, TabRow },
  data: () => ({ TABS, tab: 'visa' }),
  template: `
    <TabRow v-model="tab" :tabs="TABS" />
    <TabPanes v-slot="{ tab }" :tabs="TABS" :current="tab"><Pane :name="tab.key" /></TabPanes>`,
})

function open() {
  createdPanes = []
  const page = mount(Orders, { attachTo: document.body })
  const tabs = page.findAll<HTMLElement>('[role="tab"]')
  return { page, tabs, chosen: () => tabs.findIndex((tab) => tab.attributes('aria-selected') === 'true') }
}

test('arrow keys move between the tabs, and only the chosen one is in the tab order', async () => {
  const { page, tabs, chosen } = open()
  const steps = []
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowLeft', 'Home', 'End']) {
    await tabs[chosen()].trigger('keydown', { key })
    steps.push(chosen())
    expect(document.activeElement).toBe(tabs[chosen()].element)
  }
  expect(steps).toEqual([2, 0, 2, 0, 2])
  expect(tabs.map((tab) => tab.element.tabIndex)).toEqual([-1, -1, 0])
  page.unmount()
})

test('a pane is created when it is first shown and keeps its state', async () => {
  const { page, tabs } = open()
  await page.get('input').setValue('展位')
  await tabs[0].trigger('click')
  await tabs[1].trigger('click')
  expect(createdPanes).toEqual(['visa', 'group'])
  const shown = page.findAll<HTMLInputElement>('input').filter((field) => field.isVisible())
  expect(shown.map(({ element }) => element.value)).toEqual(['展位'])
  page.unmount()
})
