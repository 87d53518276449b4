import { expect, type Page, test, type WebSocketRoute } from '@playwright/test'
import { type Login, logIn } from './support/login'
import { badgeCount, unreadOnServer } from './support/unread'

const SENDER = '13800000012'
const RECEIVER = '13800000008'

async function send({ request }: Page, { headers }: Login, to: Login, content: string): Promise<void> {
  const chat = await request.post('/open/chat/private', { headers, form: { targetUserId: to.userId } })
  const { sessionId } = (await chat.json()).data
  const sent = await request.post('/open/chat/send', { headers, form: { sessionId, content } })
  expect(await sent.json()).toMatchObject({ code: 0 })
}

test('a new message raises the unread badge at once, and by polling if the WebSocket is closed', async ({
  browser,
}) => {
  const [sender, receiver] = await Promise.all([0, 1].map(async () => (await browser.newContext()).newPage()))
  const [me, peer] = [await logIn(sender, SENDER), await logIn(receiver, RECEIVER)]

  const frames: string[] = []
  let connection: WebSocketRoute | undefined
  let isCut = false
  await receiver.routeWebSocket(/\/ws\/unread/, (socket) => {
    if (isCut) return void socket.close()

    connection = socket
    socket.connectToServer().onMessage((frame) => {
      frames.push(String(frame))
      socket.send(frame)
    })
  })
  await receiver.clock.install()

  await receiver.goto('/')
  await expect.poll(() => connection).toBeDefined()
  const before = await unreadOnServer(receiver, peer)
  await expect.poll(() => badgeCount(receiver)).toBe(before)

  await send(sender, me, peer, '你好，展位还有吗？')
  await expect.poll(() => badgeCount(receiver)).toBeGreaterThan(before)
  expect(frames).toContain('{"type":"unread"}')

  isCut = true
  await connection!.close()
  const beforeCut = await badgeCount(receiver)
  await send(sender, me, peer, '方便的话今天回复我')
  await receiver.clock.runFor(10_000)
  await expect.poll(() => badgeCount(receiver)).toBeGreaterThan(beforeCut)
})
