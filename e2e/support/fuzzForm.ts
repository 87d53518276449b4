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

/** State of a device while the other one is in use. */
interface SuspendedDevice {
  storage: Record<string, string>
  form?: Form
  /** Title of the draft that a new form on this device has restored, until something is sent. */
  restored?: string
}

const DEVICES: Device[] = ['phone', 'tablet']
/** Maximum number of drafts to open per device at the end. A run leaves far fewer. */
const MAX_DRAFTS = 20

/** Runs the steps, and looks for every text at the end. Returns the faults and a log of the run. */
export async function fuzzForm(kind: FormKind, steps: Step[]): Promise<{ faults: string[]; log: string[] }> {
  const harness = await startFormHarness(kind)
  const network = new LossyNetwork()
  harness.network(network.handle)
  const oracle = new TextOracle()
  const faults: string[] = []
  const log: string[] = []
  const note = (text: string): void => void (log[log.length - 1] += `, ${text}`)

  let isOnlyEditor = steps.every(({ device, elsewhere }) => device === 'phone' && elsewhere === 'nothing')
  let conflictAnswer: Step['answers']
  let device: Device = 'phone'
  let form: Form | undefined
  const suspended: { [Name in Device]?: SuspendedDevice } = { tablet: { storage: { ...localStorage } } }
  let restored = ''
  /** The button that has last sent each title. */
  const lastButtons = new Map<string, Step['taps']>()
  /** The last title sent, if its request was delayed. After a restart the app can't know that it may still arrive. */
  let lateTitle = ''
  /**
   * Titles that were sent to be published, then restored, changed and sent again. If they arrive late, the app can't
   * tell them from changes by another user.
   */
  const superseded = new Set<string>()
  /** The last save, until its result is known. */
  let pendingSave: { title: string; isPublished: boolean } | undefined
  /** The title of each entry that the app has reported as stored. */
  const confirmed = new Map<number, string>()
  /** Entries that the user knows to be public. */
  const knownPublic = new Set<number>()

  // With a page in front of it, the form doesn't navigate after a save.
  vi.spyOn(navigation, 'pages').mockReturnValue([{} as navigation.PageHandle])
  vi.spyOn(dialogs, 'modal').mockImplementation(async ({ title: question, confirmText }) => {
    const title = kind.readTitle(form!)
    note(`is asked "${question}" and answers "${conflictAnswer}"`)
    const isUnexpected = !harness.entries().some(({ title }) => superseded.has(title))
    if (isOnlyEditor && isUnexpected) faults.push('the user is asked, although nobody else has written')
    if (conflictAnswer === 'back') return { confirmed: false, text: '', isDismissed: true }

    oracle.allowDuplicate(title)
    const isOver = conflictAnswer === '用这里的'
    const others = harness.entries().filter((entry) => isOver && belongsToForm(entry.id, entry.title))
    for (const { id, title, isPublished } of others) {
      oracle.allowLoss(title)
      if (isPublished) knownPublic.add(id)
    }
    return { confirmed: isOver || confirmText === '另存为新的', text: '' }
  })

  const belongsToForm = (id: number, title: string): boolean =>
    id === form!.draftId || oracle.isSameText(title, kind.readTitle(form!))

  function passMinute(): void {
    vi.advanceTimersByTime(MINUTE_MS)
    harness.advanceClock(MINUTE_MS)
  }

  function switchTo(next: Device): void {
    const { storage, form: openForm, restored: restoredBefore = '' } = suspended[next] ?? {}
    if (!storage) return
    delete suspended[next]
    suspended[device] = { form, restored, storage: { ...localStorage } }
    localStorage.clear()
    Object.assign(localStorage, storage)
    form = openForm
    restored = restoredBefore
    device = next
  }

  function changeElsewhere(how: Step['elsewhere'], entry: Entry | undefined): void {
    if (!entry || how === 'nothing') return
    if (how !== 'deletes it' && !kind.states) return // posts are only published in their form
    const { id, title, isPublished } = entry
    log.push(`another device ${how}: "${title}"`)
    if (how === 'takes it offline' && isPublished) {
      harness.takeOffline(id)
      knownPublic.delete(id)
    }
    if (how === 'publishes it' && !isPublished) harness.publish(id)
    if (how === 'deletes it') {
      harness.deleteEntry(id)
      oracle.allowLoss(title)
      confirmed.delete(id)
    }
  }

  async function open(entry?: Entry): Promise<void> {
    await leave('the page')
    const { loading } = network
    form = harness.mountForm()
    void form.openForm(entry && `${entry.id}`)
    await network.settle()
    await network.releaseReplies() // a new form may wait for the save of the previous one
    if (form.loadFailed) {
      network.loading = 'works'
      void form.loadStored()
      await network.settle()
    }
    if (entry?.isPublished) knownPublic.add(entry.id)
    else if (entry && lastButtons.get(entry.title) === '存草稿') knownPublic.delete(entry.id) // a delayed save has made it a draft again
    const title = kind.readTitle(form)
    restored = entry ? '' : title
    // In an opened entry the user sees which text is replaced. A new form would make a second entry of it.
    if (entry && oracle.isReplacedBy(entry.title, title)) oracle.allowLoss(entry.title)
    note(`opens ${entry ? 'an entry' : 'a new form'} (loading ${loading}) with "${title}"`)
    if (isOnlyEditor && !oracle.isLatest(title) && title !== lateTitle)
      faults.push(`the form shows "${title}", which is not the latest text`)
  }

  async function write(how: Step['writes']): Promise<void> {
    const title = kind.readTitle(form!)
    if (how === 'nothing' || form!.isLocked || (how === 'one character less' && title.length < 2)) return
    if (how === 'another text') {
      // A restored title that was published without a reply must stay, as an entry of its own.
      const isPublished = harness
        .entries()
        .some((entry) => entry.title === title && entry.isPublished && !knownPublic.has(entry.id))
      if (!restored || !isPublished || lastButtons.get(title) !== '发布') oracle.allowLoss(title)
    }
    const change = {
      'one character more': () => oracle.append(title),
      'one character less': () => oracle.deleteLast(title),
      'another text': () => oracle.replace(title),
    }
    harness.type(form!, change[how]())
    note(`writes "${kind.readTitle(form!)}"`)
    await nextTick() // users tap after the form has rendered
  }

  async function tap(button: Step['taps']): Promise<void> {
    const title = kind.readTitle(form!)
    if (button === 'nothing' || form!.isLocked || !title) return
    note(`taps ${button} (the network ${network.saving})`)
    for (const [id, title] of confirmed) if (belongsToForm(id, title)) confirmed.delete(id)
    if (title !== restored && lastButtons.get(restored) === '发布') superseded.add(restored)
    restored = ''
    lateTitle = network.saving === 'is late' ? title : ''
    lastButtons.set(title, button)
    pendingSave = { title, isPublished: button === '发布' }
    void form![pendingSave.isPublished ? 'publish' : 'saveDraft']()
    form!.onConfirmClick?.()
    await network.settle()
    readResult()
  }

  /** Compares what the form reports about its last save with the server. */
  function readResult(): void {
    if (!form || !pendingSave || network.hasHeldReplies) return
    const { title, isPublished } = pendingSave
    const isStored = !form.saves.last && kind.readTitle(form) === title
    pendingSave = undefined
    if (!isStored) return isPublished ? oracle.allowOlderVersions(title) : undefined

    const id = form.draftId
    const entry = harness.entries().find((entry) => entry.id === id)
    if (isPublished) knownPublic.add(id)
    if (entry?.title === title) confirmed.set(id, title)
    else if (isOnlyEditor)
      faults.push(`"${title}" was reported as stored, but the entry has "${entry?.title}"`)
    if (isOnlyEditor && entry?.isPublished !== knownPublic.has(id))
      faults.push(`the user was told wrongly whether "${title}" is public`)
    if (isPublished) void leave('the page')
  }

  async function leave(how: Step['leaves']): Promise<void> {
    if (!form || how === 'nothing') return
    note(`leaves ${how}`)
    if (pendingSave?.isPublished) oracle.allowOlderVersions(pendingSave.title)
    if (how === 'the page') harness.leavePage(form)
    else harness.closeApp(form)
    form = pendingSave = undefined
    if (how === 'the app') await network.closeApp()
  }

  async function run(step: Step): Promise<void> {
    const isSame = step.device === device
    if (!isSame || step.opens === 'nothing') await network.releaseReplies()
    readResult()
    passMinute()
    if (form && !network.hasHeldReplies && (form.loading || form.submitBusy)) faults.push('the form is stuck')
    switchTo(step.device)
    if (step.lateRequests === 'arrive') await network.deliverLateRequests()
    const entries = harness.entries()
    const entry = entries[Math.floor(step.which * entries.length)]
    changeElsewhere(step.elsewhere, entry)

    log.push(step.device)
    Object.assign(network, { loading: step.loading, saving: step.saving })
    conflictAnswer = step.answers
    if (!form || step.opens !== 'nothing') await open(step.opens === 'an entry' ? entry : undefined)
    await write(step.writes)
    await tap(step.taps)
    await leave(step.leaves)
  }

  /** Opens all drafts and entries on both devices, and saves what they contain. */
  async function collectTexts(): Promise<void> {
    for (const next of DEVICES) {
      switchTo(next)
      log.push(`in the end, ${next}`)
      await leave('the app')
      for (let drafts = 0; drafts < MAX_DRAFTS; drafts++) {
        await open()
        if (!kind.readTitle(form!)) break
        await tap('存草稿')
        await leave('the app')
      }
      for (const entry of harness.entries()) {
        if (entry.isPublished) harness.takeOffline(entry.id)
        await open(entry)
        if (kind.readTitle(form!) !== entry.title) await tap('存草稿')
      }
      await leave('the app')
    }
  }

  for (const step of steps) await run(step)
  await network.releaseReplies()
  await network.deliverLateRequests()
  readResult()
  for (const { id, title } of harness.entries())
    if ((confirmed.get(id) ?? title) !== title) faults.push(`"${title}" replaced "${confirmed.get(id)}"`)

  Object.assign(network, { loading: 'works', saving: 'works' })
  conflictAnswer = '保留两份'
  isOnlyEditor = false
  await collectTexts()
  return { faults: [...faults, ...oracle.findFaults(harness.entries())], log }
}
