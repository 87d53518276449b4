import { expect, test, vi } from 'vitest'
import * as dialogs from '../dialogs'
import * as fileChooser from '../fileChooser'
import { chooseImages } from './choose'

/** Stands in for the browser's own pictures, which only it can read. */
class FakeImage {
  onload = () => {}
  onerror = () => {}
  naturalWidth = 4
  naturalHeight = 3

  set src(address: string) {
    void fetchText(address).then((text) => (text === 'picture' ? this.onload() : this.onerror()))
  }
}

const blobs = new Map<string, Blob>()
const fetchText = async (address: string): Promise<string> => blobs.get(address)!.text()

test('a photo that cannot be read costs none of the others, and the user hears of it', async () => {
  vi.stubGlobal('Image', FakeImage)
  vi.spyOn(URL, 'createObjectURL').mockImplementation((data) => {
    const address = `blob:${location.origin}/${blobs.size}`
    blobs.set(address, data as Blob)
    return address
  })
  const toast = vi.spyOn(dialogs, 'toast').mockReturnValue()
  const choose = (...texts: string[]) => {
    const files = texts.map((text, index) => new File([text], `${index}.jpg`, { type: 'image/jpeg' }))
    vi.spyOn(fileChooser, 'chooseFiles').mockResolvedValue(files)
    return chooseImages({ count: 9 })
  }

  expect(await choose('picture', '', 'picture')).toHaveLength(2)
  expect(toast).toHaveBeenCalledExactlyOnceWith('1张照片无法读取，未添加')
  await expect(choose('', 'text')).rejects.toThrow('not a picture')
  expect(toast).toHaveBeenCalledOnce()
})
