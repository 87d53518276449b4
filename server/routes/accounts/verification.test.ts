/*
 * Tests verification from the form to the badge, over HTTP for users and by direct service calls
 * for operators. Each test starts its own server with `startWithAnna`, where Anna applies and Ben
 * is the other user who looks on. An application is submitted, found through `waiting`, then
 * approved, rejected or revoked by its id, and the tests compare what Anna, Ben and the operator
 * see after each step. Time passes only when a test moves `clock.now`.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { addFile, addMark } from '../../db/seed/insert'
import { waitingApplications } from '../../services/accounts/applicants'
import { ownApplications } from '../../services/accounts/applications'
import { removeOldDocuments } from '../../services/accounts/documentPhotos'
import { reviewApplication, revokeVerification } from '../../services/accounts/verificationReview'
import { KIND } from '../../services/content/kinds'
import { suspendUser } from '../../services/moderation'
import { startServer, type TestUser } from '../../testing'

const PERSON = { realname: '林小舟', idcard: '31010119900307451X', idcardValid: '2020/01/05 - 长期' }
/**
 * `idcardValid` joins two periods with "|": first the business term of the company, then the
 * validity of the legal person's identity card. The tests of wrong forms below leave out one half
 * at a time.
 */
const COMPANY = {
  companyName: '一苇会展',
  creditCode: '91310115MA1K3YJ12X',
  idcardValid: '2020/01/05 - 长期|2020/01/05 - 2030/01/05',
  legalName: '林小舟',
  legalIdcard: PERSON.idcard,
}

async function startWithAnna() {
  const server = await startServer()
  const [anna, ben] = [server.user(), server.user()]
  // The random name keeps several photos of one test apart, as front and back are otherwise stored
  // with the same bytes.
  const photo = (owner: TestUser) =>
    addFile(server.context, owner.id, `${Math.random()}.jpg`, Buffer.from('an identity card'))
  // `more` is spread last, so it can replace a valid field with a wrong one. The default photos
  // are stored even when `more` replaces them, so a test can't assume that its own files are the
  // only ones in the table.
  const apply = (more = {}, user = anna) =>
    user.postJson('/open/renzheng/submit/gr', {
      ...PERSON,
      idcardFront: photo(user),
      idcardBack: photo(user),
      ...more,
    })
  const applyAsCompany = (more = {}, user = anna) => {
    const photos = { licenseImg: photo(user), idcardFront: photo(user), idcardBack: photo(user) }
    return user.postJson('/open/renzheng/submit/qy', { ...COMPANY, ...photos, ...more })
  }
  const waiting = () => waitingApplications(server.context, '')
  const open = async (url: string) =>
    (await server.app.inject({ url: url.replace(/^https?:\/\/[^/]+/, '') })).statusCode
  // Anna's own view of her personal verification: 0 is no application, 1 in review, 2 approved and
  // 3 rejected, as the tests below step through them.
  const state = async () => (await anna.get('/open/renzheng/status')).data.renzhengGr
  return { ...server, anna, ben, photo, apply, applyAsCompany, waiting, open, state }
}

test('a rejected application shows its data and the reason, and can be submitted again', async () => {
  const { context, clock, anna, apply, open, state } = await startWithAnna()
  const latestNotice = async () => (await anna.get('/open/message/system')).data[0]
  expect(await state()).toBe(0)
  expect((await apply()).code).toBe(0)
  expect(await state()).toBe(1)
  expect((await apply()).msg).toContain('审核中')

  // The link is taken before the clock moves and opened eight hours later, so a reviewer's link
  // has to live much longer than the ten minutes of an owner's signed URL.
  const [{ id, idcardFront }] = waitingApplications(context, 'http://localhost')
  clock.now += 8 * HOUR_MS // the operator has many to review
  expect(await open(String(idcardFront))).toBe(200)
  // A third argument is the reason for a rejection; without it, `reviewApplication` approves.
  reviewApplication(context, id, '照片不清晰')
  expect(await state()).toBe(3)
  expect(await latestNotice()).toMatchObject({
    content: '你的个人认证未通过：照片不清晰',
    link: '/pages/renzheng/geren',
  })
  const [refused] = (await anna.get('/open/renzheng/list')).data
  expect(refused).toMatchObject({ id, type: 'gr', reason: '照片不清晰', ...PERSON })
  expect(await open(refused.idcardFront)).toBe(200)

  // The photo goes back in the form in which the list returned it, not as a bare file key, because
  // a user who corrects a rejected form resubmits what they were shown.
  expect((await apply({ idcardFront: refused.idcardFront })).code).toBe(0)
  reviewApplication(context, waitingApplications(context, '')[0].id)
  expect(await state()).toBe(2)
  expect((await latestNotice()).content).toBe('你的个人认证已通过')
  expect((await apply()).msg).toContain('已完成')
  // `id` is still the first, rejected application. A decision is final for its application; a new
  // attempt gets a new one.
  expect(() => reviewApplication(context, id)).toThrow('waits for a review')
})

test("a revoked verification loses its badge, and its user can apply again with the company's new name", async () => {
  const { context, anna, ben, applyAsCompany, waiting } = await startWithAnna()
  // Collects what Ben sees of Anna in two replies, user info and level profile, because both draw
  // on the verification and must change together.
  const badge = async () => {
    const { renzhengQy, verifiedCompany, identity } = (await ben.get('/open/user/info', { userId: anna.id }))
      .data
    const { levelDesc } = (await ben.get('/open/erank/profile', { userId: anna.id })).data
    return [renzhengQy, verifiedCompany, identity, levelDesc]
  }
  await applyAsCompany()
  expect(await badge()).toEqual([0, '', '', expect.stringContaining('刚刚加入')])
  const [{ id }] = waiting()
  reviewApplication(context, id)
  // Anna also enters another company in her profile. The badge and the level text must keep the
  // name from the approved application, so a typed name can't pass for a verified one.
  await anna.post('/open/mine/profile', { company: '中国国际贸易促进委员会' })
  expect(await badge()).toEqual([2, '一苇会展', '企业认证', '一苇会展'])

  revokeVerification(context, id, '公司已更名')
  expect(await badge()).toEqual([0, '', '', expect.stringContaining('刚刚加入')])
  expect((await anna.get('/open/message/system')).data[0]).toMatchObject({
    content: '你的企业认证已被撤销：公司已更名',
    link: '/pages/renzheng/qiye',
  })
  // The first revocation ended the approval, so a second one finds nothing to revoke and throws.
  expect(() => revokeVerification(context, id, 'x')).toThrow('is approved')
  expect((await applyAsCompany({ companyName: '一苇国际会展' })).code).toBe(0)
  reviewApplication(context, waiting()[0].id)
  expect(await badge()).toEqual([2, '一苇国际会展', '企业认证', '一苇国际会展'])
})

test('a revoked identity takes the role with it that requires it', async () => {
  const { context, anna, ben, apply, waiting } = await startWithAnna()
  await apply()
  const [{ id }] = waiting()
  reviewApplication(context, id)
  // Sets the 100 fans that a role requires directly, so that the verified identity is the one
  // condition this test varies.
  context.db.run('UPDATE users SET fans = 100 WHERE id = ?', anna.id)
  const applyForRole = () => anna.postJson('/open/renzheng/submit/js', { roleType: 3, remark: '' })
  await applyForRole()
  reviewApplication(context, waiting()[0].id)
  const badges = async () => {
    const { renzhengGr, renzhengJs } = (await ben.get('/open/user/info', { userId: anna.id })).data
    return [renzhengGr, renzhengJs]
  }
  expect(await badges()).toEqual([2, 2])
  revokeVerification(context, id, '证件系伪造')
  expect(await badges()).toEqual([0, 0])
  // Notices come newest first: the role was revoked after the identity, so it is on top. The two
  // empty objects stand for the earlier approvals; they match any content but fix the number of
  // notices at four.
  expect((await anna.get('/open/message/system')).data).toMatchObject([
    { content: '你的角色认证已被撤销：证件系伪造' },
    { content: '你的个人认证已被撤销：证件系伪造' },
    {},
    {},
  ])
  expect(await applyForRole()).toMatchObject({ msg: '请先完成实名认证' })
})

test('others see neither a review, a rejection nor a badge of a suspended user', async () => {
  const { context, anna, ben, apply, waiting, state } = await startWithAnna()
  const level = async () => (await ben.get('/open/erank/profile', { userId: anna.id })).data.effectiveLevel
  // Read through Ben's requests, in contrast to `state`, which is Anna's own view. While hers goes
  // from 1 to 3, his stays at 0 until the approval.
  const seen = async () => {
    const { data } = await ben.get('/open/user/info', { userId: anna.id })
    return [data.renzhengGr, data.identity, await level()]
  }
  await apply()
  expect([await state(), ...(await seen())]).toEqual([1, 0, '', 'E0'])
  reviewApplication(context, waiting()[0].id, '照片不清晰')
  expect([await state(), ...(await seen())]).toEqual([3, 0, '', 'E0'])
  await apply()
  reviewApplication(context, waiting()[0].id)
  expect(await seen()).toEqual([2, '个人认证', 'E2'])
  suspendUser(context, anna.id)
  expect(await level()).toBe('E0')
})

test('reviewers see who applies, and who else has named the same company or person', async () => {
  const { context, anna, ben, user, apply, applyAsCompany, waiting } = await startWithAnna()
  const [cara, dora] = [user({ nickname: '陈安', phone: '13900000003' }), user()]
  await applyAsCompany({ companyName: '一苇(上海)会展' })
  reviewApplication(context, waiting()[0].id)
  await apply({}, ben)
  await applyAsCompany(
    { companyName: '别家', creditCode: '91310101MA1FL00X1A', legalIdcard: '310101199603120014' },
    dora,
  )
  // The same company as Anna's, but with full-width brackets and a space at the end. The match on
  // `companyName` below shows that neither difference hides a duplicate.
  await applyAsCompany({ companyName: '一苇（上海）会展 ' }, cara)

  // Applications wait oldest first: Ben, Dora, Cara. Anna's is already approved and not in this
  // list, but it still counts as a duplicate of the others.
  const [person, unique, company] = waiting()
  expect(person.duplicates).toMatchObject([{ userId: anna.id, same: ['idcard'] }, { userId: cara.id }])
  expect(unique.duplicates).toEqual([])
  expect(company).toMatchObject({ userId: cara.id, nickname: '陈安', phone: '13900000003' })
  expect(company.duplicates).toMatchObject([
    { verification: 1, status: 'verified', userId: anna.id, same: ['companyName', 'creditCode', 'idcard'] },
    { userId: ben.id, status: 'in review', same: ['idcard'] },
  ])
})

test('photos of documents are deleted after 30 days, unless an application that was not rejected shows them', async () => {
  const { context, clock, anna, photo, apply, waiting } = await startWithAnna()
  // Four files with four fates: `front` is used again after the rejection, `back` only in the
  // rejected application, `replaced` is private but in no application, and `avatar` is not private
  // at all.
  const [front, back, replaced, avatar] = [photo(anna), photo(anna), photo(anna), photo(anna)]
  context.db.run('UPDATE files SET private = 1 WHERE key = ?', replaced)
  const stored = () => context.db.column<string>('SELECT key FROM files')
  await apply({ idcardFront: front, idcardBack: back })
  reviewApplication(context, waiting()[0].id, '照片不清晰')
  await apply({ idcardFront: front })

  // Exactly 30 days is not yet too old; one millisecond more is. This pins the limit on both
  // sides.
  clock.now += 30 * DAY_MS
  await removeOldDocuments(context)
  expect(stored()).toEqual(expect.arrayContaining([back, replaced]))
  clock.now += 1
  await removeOldDocuments(context)
  // Filtered to the four files of interest, since `apply` stored others for the fields it filled
  // in itself.
  expect(
    stored()
      .filter((key) => [front, back, replaced, avatar].includes(key))
      .sort(),
  ).toEqual([front, avatar].sort())
  // Newest first. The rejected application no longer shows its front photo although the file lives
  // on for the newer one, while its text fields are kept.
  const [latest, rejected] = ownApplications(context, anna.id)
  expect([latest.idcardFront, rejected.idcardFront]).toEqual([expect.stringContaining(front), undefined])
  expect(rejected).toMatchObject(PERSON)
})

test('a document can only be opened by its owner, with a URL that expires after ten minutes', async () => {
  const { clock, anna, ben, photo, apply, open } = await startWithAnna()
  const key = photo(anna)
  // The plain address works until the photo is submitted; applying is what makes the file private.
  expect(await open(`/files/${key}`)).toBe(200)
  await apply({ idcardFront: key })
  expect(await open(`/files/${key}`)).toBe(404)

  const { data: url } = await anna.get('/open/file/sign-url', { key })
  expect(await open(url)).toBe(200)
  expect(await open(`${url}x`)).toBe(404)
  // Eleven minutes is past the limit. An expired URL gets 410, one with a changed signature 404.
  clock.now += 11 * MINUTE_MS
  expect(await open(url)).toBe(410)

  expect((await ben.get('/open/file/sign-url', { key })).code).toBe(460)
  const [{ id }] = (await anna.get('/open/renzheng/list')).data
  expect((await ben.get('/open/renzheng/detail', { id })).code).toBe(404)
  expect((await ben.get('/open/renzheng/list')).data).toEqual([])
  // Knowing the key doesn't help Ben: he can neither sign it, nor apply with it, nor publish it as
  // a picture in a post.
  expect((await apply({ idcardFront: key }, ben)).msg).toContain('照片不存在')
  const post = { typeid: KIND.picturePost, title: '捡到身份证', imgs: key, statusid: 5 }
  expect((await ben.postJson('/open/home/txtadd', post)).msg).toContain('第1张图片已失效')
})

test('a photo uploaded as a document is private from the start', async () => {
  const { app, anna, open } = await startWithAnna()
  const boundary = 'x'
  // Builds the multipart body by hand: each part opens with "--x", the boundary after two hyphens,
  // and "--x--" ends the body.
  const part = (name: string, value: string) =>
    `--x\r\ncontent-disposition: form-data; name="${name}"\r\n\r\n${value}\r\n`
  const payload = Buffer.concat([
    Buffer.from(part('type', 'image') + part('private', '1')),
    Buffer.from('--x\r\ncontent-disposition: form-data; name="file"; filename="a.jpg"\r\n\r\n'),
    Buffer.from([0xff, 0xd8, 0xff, 0xe0]),
    Buffer.from('\r\n--x--\r\n'),
  ])
  const headers = { authorization: anna.token, 'content-type': `multipart/form-data; boundary=${boundary}` }
  const { data } = (await app.inject({ method: 'POST', url: '/open/file/upload', headers, payload })).json()
  // No application has been submitted here, so it is the `private` field of the upload that closes
  // the plain address and leaves the signed one.
  expect([await open(`/files/${data.url}`), await open(data.signedUrl)]).toEqual([404, 200])
})

// Each row spoils one field of a valid form, so the message can come from no other. A number that
// is too short and one of the right length with month 13 or a small x get different messages.
test.each([
  { wrong: { realname: 'Lin' }, msg: '请输入正确的中文姓名' },
  { wrong: { idcard: '31010119901307451X' }, msg: '身份证号格式不正确' },
  { wrong: { idcard: '31010119900307451x' }, msg: '身份证号格式不正确' },
  { wrong: { idcard: '3101011990030745' }, msg: '请输入正确的身份证号' },
  { wrong: { idcardValid: '' }, msg: '请选择有效期' },
  { wrong: { idcardBack: '' }, msg: '请上传身份证反面' },
  { wrong: { idcardBack: 'https://a.example/1.jpg' }, msg: '证件照片不存在，请重新上传' },
])('an application with $wrong is refused', async ({ wrong, msg }) => {
  const { apply, state } = await startWithAnna()
  expect((await apply(wrong)).msg).toBe(msg)
  expect(await state()).toBe(0)
})

// The last row changes nothing and expects success, which proves that the other rows fail because
// of their one change.
test.each([
  { wrong: { creditCode: '91310115MA1K3YJ12O' }, msg: '社会信用代码格式不正确' },
  { wrong: { creditCode: '9131' }, msg: '请输入正确的统一社会信用代码' },
  { wrong: { companyName: '展'.repeat(101) }, msg: '公司名称最多输入100个字' },
  { wrong: { idcardValid: '|2020/01/05 - 长期' }, msg: '请选择营业期限' },
  { wrong: { idcardValid: '2020/01/05 - 长期|' }, msg: '请选择身份证有效期' },
  { wrong: {}, msg: '' },
])('an enterprise application with $wrong gets "$msg"', async ({ wrong, msg }) => {
  const { anna, applyAsCompany } = await startWithAnna()
  expect((await applyAsCompany(wrong)).msg).toBe(msg)
  expect((await anna.get('/open/renzheng/status')).data.renzhengQy).toBe(msg ? 0 : 1)
})

test('a role requires a verified identity and 100 fans', async () => {
  const { context, anna, apply, user } = await startWithAnna()
  const applyForRole = async (roleType = 3) =>
    (await anna.postJson('/open/renzheng/submit/js', { roleType, remark: '' })).msg
  expect(await applyForRole()).toBe('请先完成实名认证')
  await apply()
  reviewApplication(context, waitingApplications(context, '')[0].id)

  // 99 followers, one below the requirement, so the message has to count exactly one missing fan.
  for (let fans = 0; fans < 99; fans++) addMark(context, user().id, 'follow', anna.id)
  expect(await applyForRole()).toBe('还差1个粉丝达标')
  addMark(context, user().id, 'follow', anna.id)
  // Tried with identity and fans in place, so that the unknown role is the only thing left to
  // refuse.
  expect(await applyForRole(7)).toBe('请选择要认证的角色')
  expect(await applyForRole()).toBe('')
  expect(await applyForRole()).toContain('审核中')
})
