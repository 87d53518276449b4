import type { FastifyInstance, FastifyRequest } from 'fastify'

declare module 'fastify' {
  interface FastifyInstance {
    turns: Turns
  }
}

type Who = number | string

/**
 * Whose request is next, when several wait for the one thread that answers them (or for one of `places`): whoever has
 * cost it the least since they wait. So a thousand requests of one user hold up that user alone.
 */
export class Turns {
  private readonly waiting = new Map<Who, ((end: () => void) => void)[]>()
  /** What each has cost, on a scale that begins for all newcomers at `level`: the cost of whoever went last. */
  private readonly costs = new Map<Who, number>()
  private level = 0
  private taken = 0

  constructor(private readonly places = 1) {}

  /** Resolves when it is their turn, with what ends it. */
  take(who: Who): Promise<() => void> {
    return new Promise((begin) => {
      const begins = this.waiting.get(who) ?? []
      this.waiting.set(who, begins)
      begins.push(begin)
      if (this.taken === this.places) return
      this.taken += 1
      setImmediate(() => this.next())
    })
  }

  /** Runs one request. Those that have arrived meanwhile are read before the next one is chosen. */
  private next(): void {
    const who = this.cheapest()
    if (who === undefined) {
      this.taken -= 1
      if (!this.taken) this.costs.clear()
      return
    }
    const begins = this.waiting.get(who)!
    const begin = begins.shift()!
    if (!begins.length) this.waiting.delete(who)

    this.level = this.costOf(who)
    const start = performance.now()
    begin(() => {
      this.costs.set(who, this.costOf(who) + performance.now() - start)
      this.next()
    })
  }

  private readonly costOf = (who: Who): number => Math.max(this.level, this.costs.get(who) ?? 0)

  private cheapest(): Who | undefined {
    let cheapest: Who | undefined
    for (const who of this.waiting.keys())
      if (cheapest === undefined || this.costOf(who) < this.costOf(cheapest)) cheapest = who
    return cheapest
  }
}

/** Ends when it is this request's turn, which lasts until it waits for something. Guests count by their address. */
export const takeTurn = async (request: FastifyRequest): Promise<void> =>
  void setImmediate(await request.server.turns.take(request.userId || request.ip))

export function takeTurns(app: FastifyInstance): void {
  app.decorate('turns', new Turns())
  // A websocket costs next to nothing to open, and has limits of its own.
  app.addHook('preHandler', async (request) => {
    if (!request.ws) await takeTurn(request)
  })
}
