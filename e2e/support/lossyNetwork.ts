import { setImmediate } from 'node:timers/promises'
import type { FakeReply } from '@/testing/fakeServer'
import type { Request } from './formHarness'
import type { Step } from './fuzzSteps'

/** Loses, delays and holds up what a form sends. It knows when nothing is on its way, so nobody has to wait by the clock. */
export class LossyNetwork {
  /** What becomes of the next ones. */
  loading: Step['loading'] = 'works'
  saving: Step['saving'] = 'works'
  private underWay = 0
  private hasEnded = false
  private late: (() => Promise<unknown>)[] = []
  private heldReplies: (() => void)[] = []

  readonly carry = async (request: Request): Promise<FakeReply | 'no reply'> => {
    this.underWay++
    const reply = await (request.method === 'GET' ? this.load(request) : this.save(request))
    this.underWay--
    return reply
  }

  /** Until everything that can has arrived, and was answered. */
  async settle(): Promise<void> {
    for (let quiet = 0; quiet < 2; quiet = this.underWay ? 0 : quiet + 1) await setImmediate()
  }

  /** Somebody still waits for a reply. */
  get isSlow(): boolean {
    return this.heldReplies.length > 0
  }

  async answerAtLast(): Promise<void> {
    while (this.isSlow) {
      this.heldReplies.splice(0).forEach((answer) => answer())
      await this.settle() // the next one may be slow as well
    }
  }

  async bringLateOnes(): Promise<void> {
    for (const send of this.late.splice(0)) await send()
  }

  /** The app that waits for them has ended: what it would send after a lost reply goes nowhere. */
  async endApp(): Promise<void> {
    this.hasEnded = true
    this.heldReplies.splice(0).forEach((answer) => answer())
    await this.settle()
    this.hasEnded = false
  }

  private async hold(): Promise<void> {
    this.underWay--
    await new Promise<void>((answer) => this.heldReplies.push(answer))
    this.underWay++
  }

  private load({ send }: Request): Promise<FakeReply> | 'no reply' {
    return this.loading === 'works' ? send() : 'no reply'
  }

  private async save({ send }: Request): Promise<FakeReply | 'no reply'> {
    const { saving } = this
    if (this.hasEnded) return 'no reply'
    if (saving === 'is late') this.late.push(send)
    if (saving === 'is late' || saving === 'loses the request') return 'no reply'

    const reply = await send()
    if (saving === 'is slow') await this.hold()
    return this.hasEnded || saving === 'loses the reply' ? 'no reply' : reply
  }
}
