/*
 * Admits a socket if the token in its URL belongs to a user, and hands it to `connections`, which
 * looks after it from then on.
 */
import type { FastifyInstance } from 'fastify'
import type { Context } from '../../context'
import { text } from '../../http/input'
import { type WebSocketConnections, SIGNED_OUT } from '../../services/chats/webSockets'
import { userOfToken } from '../../services/accounts/sessions'

/** "/ws/unread": WebSocket that tells an open app about new messages and other changes. */
export function webSocketRoute(
  app: FastifyInstance,
  context: Context,
  connections: WebSocketConnections,
): void {
  app.get('/ws/unread', { websocket: true }, (socket, request) => {
    const token = text(request, 'token')
    const userId = userOfToken(context, token)
    if (!userId) return socket.close(SIGNED_OUT)

    // The callback looks the token up anew at each call, so a session that ends later is noticed.
    connections.add(userId, socket, () => userOfToken(context, token) > 0)
  })
}
