import type { FastifyInstance } from 'fastify'
import type { Context } from '../../context'
import { text } from '../../http/input'
import { type LiveConnections, sendFrame } from '../../services/chats/live'
import { userOfToken } from '../../services/accounts/sessions'

/** "/ws/unread": tells an open app at once that something new is there. */
export function liveRoute(app: FastifyInstance, context: Context, live: LiveConnections): void {
  app.get('/ws/unread', { websocket: true }, (socket, request) => {
    const token = text(request, 'token')
    const userId = userOfToken(context, token)
    if (!userId) return socket.close(4401)

    live.add(userId, socket, () => {
      // The app pings every 25 seconds; a session that has ended since then hears nothing more.
      if (userOfToken(context, token)) sendFrame(socket, { type: 'pong' })
      else socket.close(4401)
    })
  })
}
