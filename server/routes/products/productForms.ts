/*
 * Registers the save, detail, delete, offline and withdraw endpoints for group tours and visa
 * services, then hands the work to the publishing services. A save turns the request into one
 * ProductForm: the facts of its kind are read first, then readProduct adds the shared fields and
 * the rows of specs. Rows arrive as JSON, so rowsOf and numberOf bring them into shape and range
 * before a service sees them. The handlers take the user from requireUser and keep no state
 * between requests.
 */
import type { FastifyRequest } from 'fastify'
import { MAX_PRODUCT_ROWS, TOO_MANY_ROWS } from '#shared/productForm'
import { PRODUCT_STATE as STATE } from '#shared/states'
import type { Routes } from '../../context'
import {
  id,
  integer,
  isSent,
  json,
  number,
  optionalId,
  plainText,
  rawText,
  readForm,
  text,
} from '../../http/input'
import { LONG_TEXT, perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { fail } from '../../http/reply'
import { readSave } from '../../http/saves'
import { parseTime } from '../../time'
import { KIND } from '../../services/content/kinds'
import { deleteExhibition, takeExhibitionOffline } from '../../services/exhibitions/publishing'
import { sentFiles } from '../../services/files/files'
import { type TourFacts, VISA_TEXTS, type VisaFacts } from '../../services/products/facts'
import {
  deleteProduct,
  type ProductForm,
  productForm,
  type ProductSpec,
  saveProduct,
  takeProductOffline,
  withdrawProduct,
} from '../../services/products/publishing'

const MAX_NUMBER = 1_000_000

/** Forms of group tours and visa services, and actions of their publishers. */
export const productFormRoutes: Routes = (app, context) => {
  // Both kinds get the same three endpoints and differ only in the path, the kind and how the
  // facts are read.
  for (const [path, kind] of [
    ['group', KIND.groupTour],
    ['visa', KIND.visa],
  ] as const) {
    app.post(`/open/${path}/save`, { ...perMinute(30), ...LONG_TEXT }, (request) => {
      const me = requireUser(request)
      const facts = kind === KIND.visa ? visaFacts(request) : tourFacts(request)
      const save = readSave(request, optionalId(request, 'id'))
      return saveProduct(context, me, kind, save, readProduct(request, facts))
    })

    app.get(`/open/${path}/detail`, (request) =>
      productForm(context, requireUser(request), kind, id(request, 'id')),
    )

    app.post(`/open/${path}/delete`, (request) =>
      deleteProduct(context, requireUser(request), id(request, 'id')),
    )
  }

  // The keys are also the last part of the paths registered below, so renaming one changes a
  // public address.
  const actions = { offline: takeProductOffline, delete: deleteProduct }
  const exhibitionActions: Partial<
    Record<keyof typeof actions, typeof takeExhibitionOffline | typeof deleteExhibition>
  > = {
    offline: takeExhibitionOffline,
    delete: deleteExhibition,
  }
  app.post('/open/qiyehao/products/withdraw', (request) =>
    withdrawProduct(context, requireUser(request), id(request, 'productId')),
  )
  for (const [action, runAction] of Object.entries(actions))
    app.post(`/open/qiyehao/products/${action}`, (request) => {
      // With type "zhan" the id in productId is that of an exhibition and the matching exhibition
      // action runs; any other type gives false here and falls back to the product action.
      const runExhibitionAction =
        text(request, 'type') === 'zhan' && exhibitionActions[action as keyof typeof actions]
      return (runExhibitionAction || runAction)(context, requireUser(request), id(request, 'productId'))
    })

  app.post('/open/group/offline', (request) =>
    takeProductOffline(context, requireUser(request), id(request, 'id')),
  )

  // Stays inside productFormRoutes because sampleImageOf needs context to look up the sent files.
  function visaFacts(request: FastifyRequest): VisaFacts {
    const files = rowsOf(request, 'files').map((row, index) => ({
      ...readForm({ filename: '', filetype: '', fileinfo: '' }, row, {
        filename: 20,
        filetype: 20,
        fileinfo: 20,
      }),
      filenum: numberOf(row.filenum),
      feidemo: sampleImageOf(row, index),
    }))
    return { ...readSupplier(request), ...readTexts(request, VISA_TEXTS), files }
  }

  // Yields the first file found, or an empty string if there is none. The label counts from 1 for
  // people while the field name counts from 0: index 0 gives "第1项资料的图片" and "material0".
  function sampleImageOf({ feidemo }: Record<string, unknown>, index: number): string {
    const label = () => `第${index + 1}项资料的图片`
    return sentFiles(context, plainText(feidemo), `material${index}`, label)[0] ?? ''
  }
}

const readSupplier = (request: FastifyRequest) =>
  readTexts(request, { gongyingshang: 20, gongyingshangphone: 20 })

/**
 * Limits maps each field name to its maximum length, and the result has the same names as keys.
 * The cast is needed because Object.fromEntries forgets which keys it was given.
 */
const readTexts = <Name extends string>(request: FastifyRequest, limits: Record<Name, number>) =>
  Object.fromEntries(
    Object.entries<number>(limits).map(([name, max]) => [name, text(request, name, max)]),
  ) as Record<Name, string>

const tourFacts = (request: FastifyRequest): TourFacts => ({
  ...readSupplier(request),
  ...readTexts(request, { feein: 200, feenotin: 200, groupchuxingtime: 30 }),
  maxnum: integer(request, 'maxnum', 0, 0, MAX_NUMBER),
  addnum: integer(request, 'addnum', 0, 0, MAX_NUMBER),
})

/**
 * Any statusid other than draft counts as submitted, and a missing one defaults to draft. The
 * dates come as one text split at "至": "2026-09-03至2026-09-09" gives a start and an end, while a
 * part that is missing or can't be parsed becomes null. stockAt stays undefined if it wasn't sent,
 * which keeps that case apart from a sent 0.
 */
function readProduct(request: FastifyRequest, facts: ProductForm['facts']): ProductForm {
  const [start, end] = text(request, 'groupchuxingtime').split('至')
  return {
    isSubmitted:
      integer(request, 'statusid', STATE.draft, STATE.draft, STATE.offlineInReview) !== STATE.draft,
    name: text(request, 'name', 500),
    info: rawText(request, 'info'),
    imgs: rawText(request, 'imgs'),
    countryId: optionalId(request, 'guojia'),
    specs: rowsOf(request, 'specs').map(specOf),
    facts,
    stockAt: isSent(request, 'stockAt') ? number(request, 'stockAt') : undefined,
    startAt: parseTime(start ?? '') || null,
    endAt: parseTime(end ?? '') || null,
  }
}

/**
 * A row is named by its packageType, or by its departure if that is empty. Stock is cut to a whole
 * number, so a quantity of "2.9" becomes 2.
 */
function specOf(row: Record<string, unknown>): ProductSpec {
  const { packageType, departure, roomType } = readForm(
    { packageType: '', departure: '', roomType: '' },
    row,
    { packageType: 20, departure: 20, roomType: 20 },
  )
  return {
    name: packageType || departure,
    item: roomType,
    yuan: numberOf(row.price),
    stock: Math.trunc(numberOf(row.quantity)),
  }
}

/**
 * Clamps to 0 through MAX_NUMBER: "-5" gives 0 and "2000000" gives 1000000. The "|| 0" has to come
 * before the clamping, as Math.min and Math.max would pass NaN on.
 */
const numberOf = (value: unknown): number => Math.min(MAX_NUMBER, Math.max(0, Number(plainText(value)) || 0))

/**
 * Anything but an array counts as no rows. The limit applies to the rows as sent, before entries
 * that aren't plain objects are dropped, so specOf and visaFacts can read properties without
 * checking for null.
 */
function rowsOf(request: FastifyRequest, name: string): Record<string, unknown>[] {
  const rows = json(request, name)
  if (!Array.isArray(rows)) return []
  if (rows.length > MAX_PRODUCT_ROWS) fail(400, TOO_MANY_ROWS)
  return rows.filter((row) => row && typeof row === 'object' && !Array.isArray(row))
}
