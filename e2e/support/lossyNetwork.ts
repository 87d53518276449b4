import { setImmediate } from 'node:timers/promises'
import type { FakeReply } from '@/testing/fakeServer'
import type { Request } from './formHarness'
import type { Step } from './fuzzSteps'

/** Loses, delays and holds up what a form sends. It knows when nothing is on its way, so nobody has to wait by the clock. */
export class LossyNetwork {
  /** What becomes of the next ones. */
  loading: Step['loading'] = 'works'
  saving: Step['saving'] = 'works'
  private pending = 0
  private isAppClosed = false
  private lateRequests: (() => Promise<unknown>)[] = []
  private heldReplies: (() => void)[] = []

  readonly handle = async (request: Request): Promise<FakeReply | 'no reply'> => {
    this.pending++
    const reply = await (request.method === 'GET' ? this.load(request) : this.save(request))
    this.pending--
    return reply
  }

  /** Until everything that can has arrived, and was answered. */
  async settle(): Promise<void> {
    for (let idleTurns = 0; idleTurns < 2; idleTurns = this.pending ? 0 : idleTurns + 1) await setImmediate()
  }

  /** Somebody still waits for a reply. */
  get hasHeldReplies(): boolean {
    return this.heldReplies.length > 0
  }

  async releaseReplies(): Promise<void> {
    while (this.hasHeldReplies) {
      this.heldReplies.splice(0).forEach((release) => release())
      await this.settle() // the next one may be slow as well
    }
  }

  async deliverLateRequests(): Promise<void> {
    for (const send of this.lateRequests.splice(0)) await send()
  }

  /** The app that waits for them has ended: what it would send after a lost reply goes nowhere. */
  async closeApp(): Promise<void> {
    this.isAppClosed = true
    this.heldReplies.splice(0).forEach((release) => release())
    await this.settle()
    this.isAppClosed = false
  }

  private async holdReply(): Promise<void> {
    this.pending--
    await new Promise<void>((release) => this.heldReplies.push(release))
    this.pending++
  }

  private load({ send }: Request): Promise<FakeReply> | 'no reply' {
    return this.loading === 'works' ? send() : 'no reply'
  }

  private async save({ send }: Request): Promise<FakeReply | 'no reply'> {
    const { saving } = this
    if (this.isAppClosed) return 'no reply'
    if (saving === 'is late') this.lateRequests.push(send)
    if (saving === 'is late' || saving === 'loses the request') return 'no reply'

    const reply = await send()
    if (saving === 'is slow') await this.holdReply()
    return this.isAppClosed || saving === 'loses the reply' ? 'no reply' : reply
  }
}
