import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import type { Context } from './context'
import { renewSearchIndexes } from './db/searchIndexes'
import { deleteExpiredAnswers } from './http/idempotency'
import { deleteOldNumbers } from './services/accounts/closedNumbers'
import { forgetClosedSellers } from './services/accounts/closedSellers'
import { finishDeletions } from './services/accounts/deletion'
import { removeOldDocuments } from './services/accounts/documentPhotos'
import { deleteExpiredLogins, deleteFutureCodes } from './services/accounts/expiredLogins'
import { deleteOldEvents } from './services/creator/oldEvents'
import { removeForgottenFiles } from './services/files/forgottenFiles'
import { limitCache } from './services/files/renditionCache'
import { isDiskFull } from './services/files/storageQuota'
import { inspectStoredVideos } from './services/files/videoDuration'
import { sendQueuedFrames } from './services/outbox'
import { removeAllLeftovers } from './services/leftovers'
import { maskDocumentNumbers, redactBuyers } from './services/orders/personalData'
import { processDueOrders } from './services/orders/dueOrders'

const SECOND_MS = 1000

const reserveSpace = ({ db }: Context): void => db.reserveSpace()
const mergeSearchIndexes = ({ db }: Context): void => db.mergeSearchIndexes()
const analyze = ({ db }: Context): void => db.analyze()

function truncateWal(context: Context): void {
  if (!isDiskFull(context)) context.db.truncateWal() // on a full disk, logins need the log's space
}

/** The periodic background jobs, with the time between two runs in ms. */
export const backgroundJobs: [everyMs: number, job: (context: Context) => unknown][] = [
  [SECOND_MS, sendQueuedFrames],
  [MINUTE_MS, processDueOrders],
  [MINUTE_MS, deleteFutureCodes],
  [MINUTE_MS, reserveSpace],
  [30 * SECOND_MS, mergeSearchIndexes],
  [HOUR_MS, truncateWal],
  [HOUR_MS, redactBuyers],
  [HOUR_MS, deleteExpiredAnswers],
  [HOUR_MS, deleteExpiredLogins],
  [HOUR_MS, deleteOldNumbers],
  [HOUR_MS, forgetClosedSellers],
  [HOUR_MS, resumeDeletions],
  [HOUR_MS, analyze],
  [DAY_MS, cleanUp],
]

/** Starts the background jobs, and returns a function that stops them. */
export function startBackgroundJobs(context: Context): () => void {
  const timers = backgroundJobs.map(([everyMs, job]) =>
    setInterval(() => {
      try {
        job(context)
      } catch (error) {
        console.error(`${job.name}:`, error) // the next run may succeed
      }
    }, everyMs),
  )
  void resumeDeletions(context)
  renewSearchIndexes(context.db).catch(logUnlessClosed(context, 'Search indexes could not be renewed:'))
  void cleanUp(context)
  inspectStoredVideos(context).catch(logUnlessClosed(context, 'Stored videos could not be inspected:'))
  return () => timers.forEach(clearInterval)
}

/** Completes deletions that were interrupted by an error or a stop of the server, and deletes what has expired. */
function resumeDeletions(context: Context): Promise<void> {
  return finishDeletions(context)
    .then(() => removeAllLeftovers(context))
    .then(() => removeOldDocuments(context))
    .catch(logUnlessClosed(context, 'A deletion could not be completed:'))
}

/** Deletes old events, document numbers, forgotten uploads, and resized pictures beyond their limit. */
function cleanUp(context: Context): Promise<void> {
  return deleteOldEvents(context)
    .then(() => maskDocumentNumbers(context))
    .then(() => removeForgottenFiles(context))
    .then(() => limitCache(context))
    .catch(logUnlessClosed(context, 'Old data could not be deleted:'))
}

/** Logs errors of background work, unless the server was closed meanwhile. */
const logUnlessClosed =
  ({ db }: Context, message: string) =>
  (error: unknown): void => {
    if (db.isOpen) console.error(message, error)
  }
