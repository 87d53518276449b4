import { vi } from 'vitest'
import { nextTick } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { MINUTE_MS } from '#shared/durations'
import type { FormKind } from './formKinds'
import { type Entry, type Form, startFormHarness } from './formHarness'
import type { Step } from './fuzzSteps'
import { LossyNetwork } from './lossyNetwork'
import { TextOracle } from './textOracle'

type Device = Step['device']

/** What a device has while the other one is used. */
interface Asleep {
  store: Record<string, string>
  form?: Form
  /** The words that ⊕ has offered there, until something is sent. */
  offered?: string
}

const DEVICES: Device[] = ['phone', 'tablet']
/** Far more than anybody can have left behind. */
const MAX_OFFERED = 20

/** Takes these steps, looks for everything that was written, and tells what went wrong and how it came to that. */
export async function fuzzForm(
  kind: FormKind,
  steps: Step[],
): Promise<{ faults: string[]; story: string[] }> {
  const phone = await startFormHarness(kind)
  const network = new LossyNetwork()
  phone.network(network.carry)
  const writer = new TextOracle()
  const faults: string[] = []
  const story: string[] = []
  const tell = (words: string): void => void (story[story.length - 1] += `, ${words}`)

  let isAlone = steps.every(({ device, elsewhere }) => device === 'phone' && elsewhere === 'nothing')
  let answer: Step['answers']
  let device: Device = 'phone'
  let form: Form | undefined
  const asleep: { [Name in Device]?: Asleep } = { tablet: { store: { ...localStorage } } }
  let offered = ''
  /** The button that was tapped last, by the words that it sent. */
  const lastTaps = new Map<string, Step['taps']>()
  /** Words whose request may still arrive, since nothing was sent after them. No phone can know that once its app has ended. */
  let late = ''
  /** Published words whose form has become another entry. They may arrive at any time, as if somebody else had written them. */
  const leftBehind = new Set<string>()
  /** What was tapped last, until its reply is there. */
  let sent: { words: string; isPublished: boolean } | undefined
  /** The entries as their writer was told that they are stored, and those that he knows to be out. */
  const told = new Map<number, string>()
  const knownOut = new Set<number>()

  // Another page lies on top: what has arrived leads nobody away.
  vi.spyOn(navigation, 'pages').mockReturnValue([{} as navigation.PageHandle])
  vi.spyOn(dialogs, 'modal').mockImplementation(async ({ title, confirmText }) => {
    const words = kind.words(form!)
    tell(`is asked "${title}" and answers "${answer}"`)
    const isOwn = !phone.entries().some(({ words }) => leftBehind.has(words))
    if (isAlone && isOwn) faults.push('somebody is asked, though only he has written')
    if (answer === 'back') return { confirmed: false, text: '', isDismissed: true }

    writer.allowTwice(words)
    const isOver = answer === '用这里的'
    const others = phone.entries().filter((entry) => isOver && isItsEntry(entry.id, entry.words))
    for (const { id, words, isOut } of others) {
      writer.giveUp(words)
      if (isOut) knownOut.add(id)
    }
    return { confirmed: isOver || confirmText === '另存为新的', text: '' }
  })

  const isItsEntry = (id: number, words: string): boolean =>
    id === form!.draftId || writer.isOneText(words, kind.words(form!))

  function passMinute(): void {
    vi.advanceTimersByTime(MINUTE_MS)
    phone.pass(MINUTE_MS)
  }

  function takeUp(next: Device): void {
    const { store, form: left, offered: before = '' } = asleep[next] ?? {}
    if (!store) return
    delete asleep[next]
    asleep[device] = { form, offered, store: { ...localStorage } }
    localStorage.clear()
    Object.assign(localStorage, store)
    form = left
    offered = before
    device = next
  }

  function changeElsewhere(how: Step['elsewhere'], entry: Entry | undefined): void {
    if (!entry || how === 'nothing') return
    if (how !== 'deletes it' && !kind.states) return // posts are moved by their form alone
    const { id, words, isOut } = entry
    story.push(`elsewhere somebody ${how}: "${words}"`)
    if (how === 'takes it offline' && isOut) {
      phone.takeOffline(id)
      knownOut.delete(id)
    }
    if (how === 'publishes it' && !isOut) phone.publish(id)
    if (how === 'deletes it') {
      phone.remove(id)
      writer.giveUp(words)
      told.delete(id)
    }
  }

  async function open(entry?: Entry): Promise<void> {
    await leave('the page')
    const { loading } = network
    form = phone.begin()
    void form.openForm(entry && `${entry.id}`)
    await network.settle()
    await network.answerAtLast() // who opens a form while another is being sent
    if (form.loadFailed) {
      network.loading = 'works'
      void form.loadStored()
      await network.settle()
    }
    if (entry?.isOut) knownOut.add(entry.id)
    else if (entry && lastTaps.get(entry.words) === '存草稿') knownOut.delete(entry.id) // taken back late
    const words = kind.words(form)
    offered = entry ? '' : words
    // Sent from ⊕ the new text is another entry, but here he sees what it replaces.
    if (entry && writer.hasReplaced(entry.words, words)) writer.giveUp(entry.words)
    tell(`opens ${entry ? 'an entry' : '⊕'} (loading ${loading}) and reads "${words}"`)
    if (isAlone && !writer.hasLeft(words) && words !== late)
      faults.push(`he reads "${words}", which he had left otherwise`)
  }

  async function write(how: Step['writes']): Promise<void> {
    const words = kind.words(form!)
    if (how === 'nothing' || form!.isLocked || (how === 'a sign less' && words.length < 2)) return
    if (how === 'something else') {
      // What he has published stays if it is out already, though he never heard of it.
      const isOut = phone
        .entries()
        .some((entry) => entry.words === words && entry.isOut && !knownOut.has(entry.id))
      if (!offered || !isOut || lastTaps.get(words) !== '发布') writer.giveUp(words)
    }
    const change = {
      'a sign more': () => writer.goOn(words),
      'a sign less': () => writer.takeBack(words),
      'something else': () => writer.replace(words),
    }
    phone.type(form!, change[how]())
    tell(`writes "${kind.words(form!)}"`)
    await nextTick() // nobody taps so soon
  }

  async function tap(button: Step['taps']): Promise<void> {
    const words = kind.words(form!)
    if (button === 'nothing' || form!.isLocked || !words) return
    tell(`taps ${button} (the network ${network.saving})`)
    for (const [id, words] of told) if (isItsEntry(id, words)) told.delete(id)
    if (words !== offered && lastTaps.get(offered) === '发布') leftBehind.add(offered)
    offered = ''
    late = network.saving === 'is late' ? words : ''
    lastTaps.set(words, button)
    sent = { words, isPublished: button === '发布' }
    void form![sent.isPublished ? 'publish' : 'saveDraft']()
    form!.onConfirmClick?.()
    await network.settle()
    hear()
  }

  /** He looks at what he is told about the form that he has sent. */
  function hear(): void {
    if (!form || !sent || network.isSlow) return
    const { words, isPublished } = sent
    const isStored = !form.saves.last && kind.words(form) === words
    sent = undefined
    if (!isStored) return isPublished ? writer.allowOut(words) : undefined

    const id = form.draftId
    const entry = phone.entries().find((entry) => entry.id === id)
    if (isPublished) knownOut.add(id)
    if (entry?.words === words) told.set(id, words)
    else if (isAlone) faults.push(`"${words}" was stored, he is told, and there is "${entry?.words}"`)
    if (isAlone && entry?.isOut !== knownOut.has(id))
      faults.push(`he doesn't know whether "${words}" is public`)
    if (isPublished) void leave('the page')
  }

  async function leave(how: Step['leaves']): Promise<void> {
    if (!form || how === 'nothing') return
    tell(`leaves ${how}`)
    if (sent?.isPublished) writer.allowOut(sent.words)
    if (how === 'the page') phone.leave(form)
    else phone.end(form)
    form = sent = undefined
    if (how === 'the app') await network.endApp()
  }

  async function take(step: Step): Promise<void> {
    const isSame = step.device === device
    if (!isSame || step.opens === 'what is open') await network.answerAtLast()
    hear()
    passMinute()
    if (form && !network.isSlow && (form.loading || form.submitBusy)) faults.push('the form is stuck')
    takeUp(step.device)
    if (step.lateOnes === 'arrive') await network.bringLateOnes()
    const entries = phone.entries()
    const entry = entries[Math.floor(step.which * entries.length)]
    changeElsewhere(step.elsewhere, entry)

    story.push(step.device)
    Object.assign(network, { loading: step.loading, saving: step.saving })
    answer = step.answers
    if (!form || step.opens !== 'what is open') await open(step.opens === 'an entry' ? entry : undefined)
    await write(step.writes)
    await tap(step.taps)
    await leave(step.leaves)
  }

  /** In the end he looks for all that he has written, on both devices, and keeps what he finds. */
  async function collect(): Promise<void> {
    for (const place of DEVICES) {
      takeUp(place)
      story.push(`in the end, ${place}`)
      await leave('the app')
      for (let times = 0; times < MAX_OFFERED; times++) {
        await open()
        if (!kind.words(form!)) break
        await tap('存草稿')
        await leave('the app')
      }
      for (const entry of phone.entries()) {
        if (entry.isOut) phone.takeOffline(entry.id)
        await open(entry)
        if (kind.words(form!) !== entry.words) await tap('存草稿')
      }
      await leave('the app')
    }
  }

  for (const step of steps) await take(step)
  await network.answerAtLast()
  await network.bringLateOnes()
  hear()
  for (const { id, words } of phone.entries())
    if ((told.get(id) ?? words) !== words) faults.push(`"${words}" stands in place of "${told.get(id)}"`)

  Object.assign(network, { loading: 'works', saving: 'works' })
  answer = '保留两份'
  isAlone = false
  await collect()
  return { faults: [...faults, ...writer.faultsIn(phone.entries())], story }
}
