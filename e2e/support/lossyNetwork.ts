import { setImmediate } from 'node:timers/promises'
import type { FakeReply } from '@/testing/fakeServer'
import type { Request } from './formHarness'
import type { Step } from './fuzzSteps'

/** Fault injection: loses, delays or holds back requests and replies. Tests can wait until nothing is pending. */
export class LossyNetwork {
  /** Outcome of the next requests: `loading` for reads, `saving` for writes. */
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

  /** Waits until no request is pending, except for those whose reply is held back. */
  async settle(): Promise<void> {
    for (let idleTurns = 0; idleTurns < 2; idleTurns = this.pending ? 0 : idleTurns + 1) await setImmediate()
  }

  get hasHeldReplies(): boolean {
    return this.heldReplies.length > 0
  }

  async releaseReplies(): Promise<void> {
    while (this.hasHeldReplies) {
      this.heldReplies.splice(0).forEach((release) => release())
      await this.settle() // the next reply may be held back as well
    }
  }

  async deliverLateRequests(): Promise<void> {
    for (const send of this.lateRequests.splice(0)) await send()
  }

  /** Drops the held replies, and the retries that a closed app would not send. */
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
