/*
 * Maps each kind of form to its page component and to functions that write a title and valid data
 * into the mounted form and read the title back. `fuzzForm` takes one such entry and does its
 * typing and reading through it. Listings keep their fields in a nested `form` object and share
 * the `listing` builder, while the post, question and video pages hold them directly on the
 * instance.
 */
import type { Component } from 'vue'
import PostActivity from '@/pages/post/post_activity.vue'
import PostGroup from '@/pages/post/post_group.vue'
import PostPictures from '@/pages/post/post_lord4.vue'
import PostVideo from '@/pages/post/post_video4.vue'
import PostVisa from '@/pages/post/post_visa.vue'
import PostQuestion from '@/pages/post/post_wenda1.vue'
import PostExhibition from '@/pages/post/post_zhan.vue'
import { ACTIVITY_STATE, POST_STATE, PRODUCT_STATE } from '#shared/states'

/** Options that the server offers in the forms. */
export const CHOICES = [
  { id: 900, type: 8, name: '聚餐' },
  { id: 901, type: 2, name: '家具' },
  { id: 910, type: 3, name: '欧洲' },
  { id: 911, type: 3, parent_id: 910, name: '德国' },
  { id: 912, type: 3, parent_id: 911, name: '柏林' },
]
/**
 * Relies on the order of `CHOICES`: the first two rows become the category and the industry, and
 * the rest form the region path from 欧洲 down to 柏林. `REGION.slice(0, 2)` thus stops at 德国.
 */
const [CATEGORY, INDUSTRY, ...REGION] = CHOICES.map(({ id, name }) => ({ id, name }))

export interface Uploaded {
  picture: string
  video: string
}

/** How to fill in one kind of form with valid data, and how to read its title. */
export interface FormKind {
  page: Component
  fill(form: any, title: string, uploaded: Uploaded): void
  readTitle(form: any): string
  /** Status numbers, for entries that can also be published and taken offline outside the form. */
  states?: { public: number; offline: number }
}

/** A form for a listing. Required fields apart from title and text are filled in once. */
const listing = (page: Component, states: FormKind['states'], requiredFields: object): FormKind => ({
  page,
  states,
  // Once `images` has an entry, the condition gives `false`, which `Object.assign` ignores, so a
  // second call changes only title and content and keeps the other fields.
  fill: ({ form }, title, { picture }) =>
    Object.assign(form, !form.images.length && { ...requiredFields, images: [picture] }, {
      title,
      content: `<p>${title}</p>`,
    }),
  readTitle: ({ form }) => form.title,
})

const days = { startDate: '2099-05-03', endDate: '2099-05-09' }
const place = { name: '馆外', address: '滨江路', lat: 0, lng: 0 }

/**
 * `satisfies` checks each entry but keeps the exact keys. Entries without `states` can only be
 * deleted from elsewhere in `fuzzForm`.
 */
export const forms = {
  post: {
    page: PostPictures,
    fill: (form, title, { picture }) =>
      Object.assign(form, { title, content: `<p>${title}</p>`, selectedImages: [picture] }),
    readTitle: (form) => form.title,
  },
  question: {
    page: PostQuestion,
    // The body of a question goes into `description`, and the uploaded files are not used.
    fill: (form, title) => Object.assign(form, { title, description: `<p>${title}</p>` }),
    readTitle: (form) => form.title,
  },
  video: {
    page: PostVideo,
    fill: (form, title, { picture, video }) =>
      Object.assign(form, {
        title,
        content: `<p>${title}</p>`,
        selectedCover: picture,
        videoData: { src: video, width: 4, height: 4 },
      }),
    readTitle: (form) => form.title,
  },
  activity: listing(PostActivity, ACTIVITY_STATE, {
    categoryId: CATEGORY!.id,
    categoryName: CATEGORY!.name,
    startTime: '2099-05-03 18:00',
    place,
  }),
  tour: listing(PostGroup, PRODUCT_STATE, {
    ...days,
    maxnum: '10',
    addnum: '2',
    region: REGION.slice(0, 2),
    supplier: '衡木',
    supplierContact: '021',
    specs: [{ departure: '上海', roomType: '双人间', price: '999', quantity: '5' }],
    feein: '机票',
    feenotin: '签证',
  }),
  visa: listing(PostVisa, PRODUCT_STATE, {
    region: REGION.slice(0, 2),
    gongyingshang: '衡木',
    gongyingshangphone: '021',
    specs: [{ packageType: '普通', price: '99', quantity: '5' }],
    materials: [{ filename: '护照', filetype: '原件', filenum: '1', fileinfo: '', samples: [] }],
  }),
  exhibition: listing(PostExhibition, POST_STATE, {
    ...days,
    title2: 'Expo',
    place,
    region: REGION,
    category: [INDUSTRY],
  }),
} satisfies Record<string, FormKind>
