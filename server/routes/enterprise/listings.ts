/*
 * Serves an enterprise's dashboard, its product and activity lists, the count of people booked on
 * an offer, and the two ways to publish. Each handler gets the logged-in user from `requireUser`
 * and passes it to a service with the cleaned request values. Lists come in pages of 10. Products
 * go through submission, while exhibitions go online directly.
 */
import { ACTIVITY_STATE as STATE } from '#shared/states'
import type { Routes } from '../../context'
import { id, text, integer } from '../../http/input'
import { requireUser } from '../../http/login'
import { pagesFrom1 } from '../../http/paging'
import { fail } from '../../http/reply'
import { KIND, PRODUCTS } from '../../services/content/kinds'
import {
  enterpriseDashboard,
  isListingTab,
  ownActivities,
  ownListings,
} from '../../services/enterprise/listings'
import { countBookedPeople } from '../../services/orders/bookedPeople'
import { putExhibitionOnline } from '../../services/exhibitions/publishing'
import { submitProduct } from '../../services/products/publishing'

/** An enterprise's listings. They are taken offline and deleted in `productForms.ts` and `activity.ts`. */
export const listingRoutes: Routes = (app, context) => {
  app.get('/open/qiyehao/dashboard', (request) => enterpriseDashboard(context, requireUser(request)))

  app.get('/open/qiyehao/products', (request) => {
    const [me, tab] = [requireUser(request), text(request, 'status')]
    // 0 stands for all product kinds. Other values are positions counted from 1, so `typeId` 1
    // selects `PRODUCTS[0]`.
    const type = integer(request, 'typeId', 0, 0, PRODUCTS.length)
    const products = type ? [PRODUCTS[type - 1]] : PRODUCTS
    // The type "zhan" takes precedence over `typeId`, which then has no effect. An unknown
    // `status` falls back to the published tab.
    const kinds = text(request, 'type') === 'zhan' ? [KIND.exhibition] : products
    return ownListings(context, me, isListingTab(tab) ? tab : 'published', kinds, pagesFrom1(request, 10))
  })

  // Both paths give the same answer from one handler.
  for (const path of ['mine', 'my-activities'])
    app.get(`/open/api/activity/${path}`, (request) => {
      const filter = {
        status: integer(request, 'statusId', STATE.public, STATE.draft, STATE.offline),
        keyword: text(request, 'keyword'),
      }
      return ownActivities(context, requireUser(request), filter, pagesFrom1(request, 10))
    })

  /** People who have booked an offer of any kind. Its owner reads the number before deleting it. */
  app.get('/open/qiyehao/products/booked', (request) =>
    countBookedPeople(context, requireUser(request), id(request, 'productId')),
  )

  app.post('/open/qiyehao/products/submit', (request) =>
    submitProduct(context, requireUser(request), id(request, 'productId')),
  )

  app.post('/open/qiyehao/products/online', (request) => {
    const me = requireUser(request)
    // Only exhibitions may skip the submission step, so this check has to come before anything is
    // put online.
    if (text(request, 'type') !== 'zhan') fail(460, '商品需要提交审核后上架')
    putExhibitionOnline(context, me, id(request, 'productId'))
  })
}
