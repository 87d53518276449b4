/*
 * Runs the application pages against a fake server, with the picture chooser and the upload
 * replaced by mocks. The tests call the methods of the mounted pages directly and hold back
 * replies where the state in between matters. They cover restoring a rejected application,
 * replacing a photo, resuming uploads, and the two role pages that share one rejected application.
 */
import { shallowMount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import { fakeServer, deferredReply, ok } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { choosePicture } from '@/utils/media/uploadPictures'
import { privacy } from '@/utils/privacy'
import PersonPage from '../geren2.vue'
import RoleChoicePage from '../juese1.vue'
import RolePage from '../juese2.vue'
import { uploadDocument } from './documentPhotos'

vi.mock('@/utils/media/uploadPictures')
// Only the upload is replaced. The form still needs the real `noPhoto` from this module.
vi.mock('./documentPhotos', async (original) => ({ ...(await original<object>()), uploadDocument: vi.fn() }))

const REFUSED = {
  id: 5,
  type: 'gr',
  reason: '不清晰',
  realname: '林小舟',
  idcard: '31010119900307451X',
  idcardFront: 'https://a.example/old.jpg?s=1',
}

// Storage is cleared before the session is set up, so nothing that one test stored there reaches
// the next.
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  localStorage.clear()
  privacy.markAgreed()
  setToken('t')
  setUserInfo({ id: 1 })
})

const openForm = () => shallowMount(PersonPage, { global: { stubs: { 'status-bar': true } } }).vm

test('a rejected application fills the form, but never overwrites new input', async () => {
  // The list is held back so that the test can enter values while the application is still
  // loading.
  const list = deferredReply<ReturnType<typeof ok>>()
  fakeServer(({ path }) => {
    if (path.endsWith('status')) return ok({ renzhengGr: 3 })
    return path.endsWith('list') ? list.reply : ok(REFUSED)
  })
  const form = openForm()
  const loading = form.loadApplication()
  form.form.realname = '陈安'
  form.form.idcardBack = { path: '_doc/new.jpg', src: 'new.jpg' }
  list.give(ok([REFUSED]))
  await loading

  // `fillForm` skips fields that have a value: the typed name stays, while the empty ID number is
  // filled from the server.
  expect(form.form).toMatchObject({ realname: '陈安', idcard: REFUSED.idcard })
  // `src` keeps the value exactly as the server sent it, query included; only `path` is resolved
  // for display.
  expect(form.form.idcardFront.src).toBe(REFUSED.idcardFront)
  expect(form.form.idcardBack.src).toBe('new.jpg')
  expect(form.notice).toMatchObject({ banner: '审核未通过', bannerNote: '不清晰' })
})

test('a photo counts once it is uploaded; a failed upload restores the previous photo', async () => {
  const form = openForm()
  const before = { path: '_doc/1.jpg', src: '1.jpg' }
  form.form.idcardFront = before
  const upload = deferredReply<string>()
  vi.mocked(choosePicture).mockResolvedValue('_doc/2.jpg')
  // The upload stays pending until `upload.give` is called and then rejects whatever value it is
  // given, so the test can look at the form in between.
  vi.mocked(uploadDocument).mockReturnValueOnce(upload.reply.then(() => Promise.reject(new Error('lost'))))

  const choosing = form.choosePhoto('idcardFront')
  // The new photo appears only after the awaited choice of a picture. Its empty `src` keeps
  // `canSubmit` false until the upload is done.
  await vi.waitFor(() => expect(form.form.idcardFront).toEqual({ path: '_doc/2.jpg', src: '' }))
  await form.choosePhoto('idcardBack') // ignored while the front is uploading
  expect(uploadDocument).toHaveBeenCalledOnce()
  upload.give('')
  await choosing
  expect(form.form.idcardFront).toEqual(before)
  // The name has to leave `uploading` after a failure too; otherwise the photos of its group could
  // no longer be chosen.
  expect(form.uploading).toEqual([])
})

test('an upload that was interrupted when the app closed is resumed', async () => {
  vi.spyOn(files, 'exists').mockImplementation((path) => path === '_doc/1.jpg')
  vi.mocked(uploadDocument).mockResolvedValue('1.jpg')
  const form = openForm()
  // A path without a `src` marks an upload that didn't finish. The front's file still exists and
  // is sent again; the back's is gone, so that photo is emptied.
  form.form.idcardFront = { path: '_doc/1.jpg', src: '' }
  form.form.idcardBack = { path: '_doc/gone.jpg', src: '' }
  form.resumeUploads()
  // `resumeUploads` doesn't wait for the uploads it starts, so the result has to be polled.
  await vi.waitFor(() => expect(form.form.idcardFront.src).toBe('1.jpg'))
  expect(form.form.idcardBack.path).toBe('')
})

test('a rejected role application shows the reason, and both of its pages keep what was entered', async () => {
  fakeServer(({ path }) => {
    // `loadRejectedRole` looks only at `renzhengJs`; the list isn't requested unless that status
    // is the rejected one.
    if (path.endsWith('status')) return ok({ renzhengGr: 2, renzhengJs: 3 })
    if (path.endsWith('list'))
      return ok([{ id: 6, type: 'js', reason: '缺少证明', roleType: 4, remark: '讲师' }])
    return ok({ fanCount: 120 })
  })
  const [choice, form] = [shallowMount(RoleChoicePage).vm, shallowMount(RolePage).vm]
  await Promise.all([choice.loadRejectedRole(), form.checkConditions()])
  // Both values come from the same record: the role type preselects the choice on the first page,
  // and the remark fills the form on the second.
  expect([choice.selectedRole, form.form.remark]).toEqual([4, '讲师'])
  for (const page of [choice, form])
    expect(page.notice).toMatchObject({ banner: '审核未通过', bannerNote: '缺少证明' })
})
