import { PlatformError } from './errors'

/** Lets the user choose files in the system's own window; none when the choice is cancelled. */
export function chooseFiles(o: { accept: string; multiple?: boolean; capture?: boolean }): Promise<File[]> {
  return new Promise((resolve, reject) => {
    // Without a fresh tap the browser opens nothing and reports nothing.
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
    document.body.append(input) // an iPhone may forget one that stands nowhere, and the choice with it
    input.click()
  })
}
