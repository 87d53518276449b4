/*
 * Checks the order, concurrency and retries of a form's uploads by replacing `fileApi.uploadImage`
 * with scripted replies. Finished uploads are remembered by path across calls, so they are
 * forgotten before each test; otherwise, a path used before would get its old key without an
 * upload.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fileApi } from '@/api/file'
import { forgetUploads, uploadPictures } from './uploadPictures'

const upload = vi.spyOn(fileApi, 'uploadImage')
const reply = (url: string) => ({ code: 0, msg: '', data: { url, signedUrl: '' } })

beforeEach(() => {
  upload.mockReset()
  forgetUploads()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('at most three pictures upload at a time, in order, without those that are already on the server', async () => {
  let running = 0
  let most = 0
  upload.mockImplementation(async (path) => {
    most = Math.max(most, ++running)
    // Picture 1 waits 9 turns and picture 5 only 5, so results that were collected as they finish
    // would come out in the wrong order.
    for (let turn = 10 - Number(path); turn > 0; turn--) await Promise.resolve() // later ones are quicker
    running -= 1
    return reply(`${path}.jpg`)
  })
  const paths = ['1', '2', 'HTTP://a.b/c.png?x', '3', '4', '5']
  expect(await uploadPictures(paths, { maxConcurrent: 3, tries: 2 })).toEqual([
    '1.jpg',
    '2.jpg',
    'HTTP://a.b/c.png',
    '3.jpg',
    '4.jpg',
    '5.jpg',
  ])
  expect(most).toBe(3)
})

// With two tries, a reply without a path uses up one of them, just as an error does.
test.each([
  { fault: 'fails twice', answers: [new Error('x'), new Error('x')], result: '第2张图片上传失败' },
  {
    fault: 'comes back without a path, then fails',
    answers: [reply(''), new Error('x')],
    result: '第2张图片上传失败',
  },
  { fault: 'fails once', answers: [new Error('x'), reply('b.jpg')], result: 'a.jpg;b.jpg;c.jpg' },
])('a picture that $fault ends in "$result"', async ({ answers, result }) => {
  upload.mockImplementation(async (path) => {
    const answer = path === 'b' ? answers.shift()! : reply(`${path}.jpg`)
    if (answer instanceof Error) throw answer
    return answer
  })
  const keys = uploadPictures(['a', 'b', 'c'], { maxConcurrent: 1, tries: 2 })
  expect(await keys.then((list) => list.join(';')).catch((error) => error.message)).toBe(result)
  // With one upload at a time, 'c' starts only after 'b' has ended, so a final failure of 'b'
  // means that 'c' is never sent.
  expect(upload.mock.calls.some(([path]) => path === 'c')).toBe(!result.includes('失败'))
})
