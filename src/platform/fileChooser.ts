import { PlatformError } from './errors'

/** Opens the system's file chooser. Resolves with an empty list if the user cancels. */
export function chooseFiles(o: { accept: string; multiple?: boolean; capture?: boolean }): Promise<File[]> {
  return new Promise((resolve, reject) => {
    // Without a recent tap the browser opens nothing and reports nothing.
    if (navigator.userActivation?.isActive === false)
      return reject(new PlatformError('chooseFiles', 'no tap'))

    const input = document.createElement('input')
    input.type = 'file'
    input.accept = o.accept
    input.multiple = o.multiple ?? false
    if (o.capture) input.setAttribute('capture', 'environment')
    input.hidden = true
    const finish = (files: File[]) => {
      input.remove()
      resolve(files)
    }
    input.onchange = () => finish([...input.files!])
    input.oncancel = () => finish([])
    document.body.append(input) // iOS may drop an input outside the document, and the chosen files with it
    input.click()
  })
}
