import type { FastifyReply } from 'fastify'
import { isPhone } from '#shared/contacts'
import type { Routes } from '../../context'
import { clientAddress } from '../../http/clientAddress'
import { isKnownDevice, rememberDevice } from '../../http/deviceCookie'
import { rawText, text } from '../../http/input'
import { requireUser } from '../../http/login'
import { fail } from '../../http/reply'
import { userIdForLoginCode, signIn, signInByPassword } from '../../services/accounts/accounts'
import { countOpenClaims } from '../../services/accounts/closedSellers'
import { confirmQrLogin, sendNewCode } from '../../services/accounts/codes'
import { accountDeletedBy, deleteAccount, finishDeletion } from '../../services/accounts/deletion'
import { endSession } from '../../services/accounts/sessions'
import { isUsernameTaken, updateLastSeen } from '../../services/accounts/users'
import { countUsableTickets } from '../../services/orders/tickets'
import { KIND } from '../../services/content/kinds'
import { sha256 } from '../../services/secrets'
import { countBookedPeople } from '../../services/orders/bookedPeople'
import { countPaidOrders } from '../../services/orders/bought'

/** "/open/auth": login, logout and deletion of the account. */
export const authRoutes: Routes = (app, context) => {
  app.post('/open/auth/login', async (request, reply) => {
    const phone = text(request, 'phone')
    const user = await signInByPassword(context, phone, rawText(request, 'password'), clientAddress(request))
    rememberDevice(context, request, reply, phone)
    return user
  })

  app.post('/open/auth/sendCode', async (request) => {
    const phone = text(request, 'phone')
    if (!isPhone(phone)) fail(400, '手机号格式不正确')
    const isOwnDevice = isKnownDevice(context, request, phone)
    await sendNewCode(context, 'login', phone, clientAddress(request), isOwnDevice)
  })

  app.post('/open/auth/loginByCode', (request, reply) => {
    const [phone, code, clientId] = [
      text(request, 'phone'),
      text(request, 'code'),
      text(request, 'clientId', 64),
    ]
    const ip = clientAddress(request)
    const user = signIn(context, userIdForLoginCode(context, phone, code, clientId, ip), ip)
    rememberDevice(context, request, reply, phone)
    return user
  })

  app.post('/open/auth/logout', (request, reply) => {
    clearBrowserCache(reply)
    endSession(context, sha256(request.headers.authorization ?? ''))
  })

  /** Late logout: the phone was offline when its user logged out. */
  app.post('/open/auth/logout/late', (request, reply) => {
    clearBrowserCache(reply)
    endSession(context, text(request, 'session'))
  })

  app.post('/open/auth/heartbeat', (request) => {
    updateLastSeen(context, requireUser(request))
  })

  app.post('/open/auth/deleteAccount', async (request) => {
    const token = request.headers.authorization ?? ''
    const endedAccount = accountDeletedBy(context, token)
    if (endedAccount) return finishDeletion(context, endedAccount)
    await deleteAccount(context, requireUser(request), rawText(request, 'keepContent') !== 'false', token)
  })

  /**
   * What is lost with the account: paid orders and tickets for which nobody can request a refund afterwards, all tickets
   * in the wallet, and the people who have booked what the user offers.
   */
  app.get('/open/auth/paidAhead', (request) => {
    const me = requireUser(request)
    const tickets = countUsableTickets(context, me)
    return {
      tours: countPaidOrders(context, me, KIND.groupTour),
      visas: countPaidOrders(context, me, KIND.visa),
      tickets: tickets.paid,
      allTickets: tickets.all,
      customers: countBookedPeople(context, me),
      unsettledSales: countOpenClaims(context, me),
    }
  })

  app.get('/open/auth/checkUsername', (request) => ({
    exists: isUsernameTaken(context, requireUser(request), text(request, 'username')),
  }))

  /** Confirms a login on a computer, which shows a QR code. */
  app.post('/open/auth/qrconfirm', (request) =>
    confirmQrLogin(context, requireUser(request), text(request, 'token')),
  )
}

/**
 * Earlier versions let browsers store the API's replies, such as chats. Chrome and Safari clear them by this header. The
 * installed app and its drafts stay: they aren't in this cache.
 */
const clearBrowserCache = (reply: FastifyReply): void => void reply.header('clear-site-data', '"cache"')
