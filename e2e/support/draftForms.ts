/*
 * Gives forms with different fields and method names one interface, so that the same draft tests
 * can open, fill, send and compare each of them. Content forms are derived from `forms`, and the
 * verifications share a builder, while orders, sign-ups and bookings are written out. The
 * functions work on the mounted component and set its fields directly, without typing.
 */
import BuyActivity from '@/pages/durad/active_buy.vue'
import OrderTour from '@/pages/durad/pro_group_buy.vue'
import BoothSheet from '@/pages/info/exhibition/BoothSheet.vue'
import TicketSheet from '@/pages/info/exhibition/TicketSheet.vue'
import ApplyAsPerson from '@/pages/renzheng/geren2.vue'
import ApplyAsFirm from '@/pages/renzheng/qiye2.vue'
import ApplyForRole from '@/pages/renzheng/juese2.vue'
import { emptyBoothForm, emptyVisitor } from '#shared/booking'
import { emptyBooker, emptyTraveler } from '#shared/productOrder'
import { VERIFICATION } from '#shared/states'
import { type FormKind, forms, type Uploaded } from './formKinds'

/** A form whose unfinished input is stored on the phone. */
export interface DraftForm extends Pick<FormKind, 'page'> {
  /** Opens the form with its stored input. */
  open(form: any): unknown
  fill(form: any, uploaded: Uploaded): void
  send(form: any): unknown
  /** The stored fields of an empty form. */
  empty(form: any): object
}

/**
 * `emptyForm` is a JSON string, so each call returns a new object that a test can change.
 */
const emptyForm: DraftForm['empty'] = (form) => JSON.parse(form.emptyForm)

const contentForm = ({ page, fill }: FormKind): DraftForm => ({
  page,
  open: (form) => form.openForm(),
  fill: (form, uploaded) => fill(form, '甲', uploaded),
  // `publish` is started but not awaited, because forms that ask first only continue after
  // `onConfirmClick`. The result is that of the confirmation, or undefined without one, so callers
  // can't use it to wait for the publishing.
  send: (form) => (form.publish(), form.onConfirmClick?.()),
  empty: emptyForm,
})

const verificationForm = (page: DraftForm['page'], loadedFields: object, typedFields: object): DraftForm => ({
  page,
  // The loaded fields belong to the page, not to its inner `form`, and are set first so that
  // `openForm` already sees them.
  open: (form) => (Object.assign(form, loadedFields), form.openForm()),
  fill({ form }, { picture }) {
    // Finds the photo fields by their empty path: `{ path: '' }` gets the uploaded picture, while
    // a field that already has a path stays as it is.
    for (const name of Object.keys(form))
      if (form[name].path === '') form[name] = { path: picture, src: 'a.jpg' }
    Object.assign(form, typedFields)
  },
  send: (form) => form.submitAuth(),
  empty: emptyForm,
})

/** A sheet that opens on the page of an exhibition. */
const exhibitionSheet = (sheet: object): DraftForm['page'] => ({
  extends: sheet,
  props: { visible: { default: true }, exhibition: { default: () => ({ lordid: 1, show: {} }) } },
})

/**
 * One person in the shapes of the different forms, which name the same details differently, such
 * as `cardNo`, `certNo` and `cardno`.
 */
const [name, phone, email] = ['林小舟', '13800000001', 'a@a.cn']
const traveler = { name, cardType: '护照', cardNo: 'E1', phone, email }
const registrant = { name, certType: '护照', certNo: 'E1', phone }
const visitor = { comname: '衡木', lxrname: name, lxrphone: phone, cardtype: '护照', cardno: 'E1', email }
const idCard = { idcard: '31010119900307451X', idcardValid: '2021/12/28 - 长期' }

export const draftForms = {
  ...(Object.fromEntries(Object.entries(forms).map(([name, kind]) => [name, contentForm(kind)])) as Record<
    keyof typeof forms,
    DraftForm
  >),
  'a personal verification': verificationForm(ApplyAsPerson, {}, { realname: name, ...idCard }),
  'a company verification': verificationForm(
    ApplyAsFirm,
    {},
    {
      ...{ companyName: '衡木', creditCode: '91310000MA1K30001X', validDate: '2021/12/28 - 长期' },
      ...{ legalName: name, legalIdcard: idCard.idcard, idcardValid: idCard.idcardValid },
    },
  ),
  'a role application': verificationForm(
    ApplyForRole,
    { fansCount: 1e9, authStatus: { renzhengGr: VERIFICATION.verified } },
    { remark: '十年' },
  ),
  'a tour order': {
    page: OrderTour,
    open: (form) => (
      Object.assign(form, { productId: '1', personCount: 2 }),
      form.addEmptyTravelers(),
      form.showProduct({})
    ),
    // Each traveler is a copy, so a change to one affects neither the other nor the shared
    // constant.
    fill: (form) =>
      Object.assign(form, {
        typedTravelers: [{ ...traveler }, { ...traveler }],
        booker: { name, phone, email, remark: '靠窗' },
      }),
    send: (form) => form.onSubmit(),
    empty: () => ({ typedTravelers: [emptyTraveler()], booker: emptyBooker() }),
  },
  'an activity sign-up': {
    page: BuyActivity,
    // `loadActivity` takes no argument, so the id has to be set before the call.
    open: (form) => ((form.activityId = '1'), form.loadActivity()),
    fill: (form) => (form.registrants = [{ ...registrant }, { ...registrant }]),
    send: (form) => form.confirmPay(),
    empty: () => ({ registrants: [{ name: '', certType: '', certNo: '', phone: '' }] }),
  },
  'a ticket booking': {
    page: exhibitionSheet(TicketSheet),
    // Nothing to open: the default props of `exhibitionSheet` make the sheet visible as soon as it
    // is mounted.
    open: () => {},
    fill: (form) => (form.ticketVisitors = [{ ...visitor }, { ...visitor }]),
    send: (form) => form.submitTicket(),
    empty: () => ({ ticketVisitors: [emptyVisitor()] }),
  },
  'a booth booking': {
    page: exhibitionSheet(BoothSheet),
    open: () => {},
    // Writes into the existing `boothForm`, so fields that aren't listed here keep their initial
    // values.
    fill: (form) => Object.assign(form.boothForm, visitor, { zhantype: '标摊', zhanmianji: '9' }),
    send: (form) => form.submitBooth(),
    empty: () => ({ boothForm: emptyBoothForm() }),
  },
} satisfies Record<string, DraftForm>
