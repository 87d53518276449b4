import { KIND, type Kind } from '#shared/kinds'
import { ACTIVITY_STATE, POST_STATE, PRODUCT_STATE } from '#shared/states'

export { KIND, type Kind }

/** The kinds of posts in the feeds. In SQL: `kind IN(${POSTS})`. */
export const POSTS: readonly Kind[] = [KIND.question, KIND.exhibition, KIND.picturePost, KIND.video]

export const PRODUCTS: readonly Kind[] = [KIND.groupTour, KIND.visa]

/** The kinds that users book, buy or sign up for. */
export const OFFERS: readonly Kind[] = [KIND.exhibition, ...PRODUCTS, KIND.activity]

/** The `status` in which content of this kind is public. */
export function publicStatus(kind: Kind): number {
  if (PRODUCTS.includes(kind)) return PRODUCT_STATE.public
  return kind === KIND.activity ? ACTIVITY_STATE.public : POST_STATE.public
}
