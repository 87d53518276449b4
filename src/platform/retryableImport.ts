/** Address → that the file is there. */
const coming = new Map<string, Promise<unknown>>()

/**
 * The build puts this around each `import()`, with the files that it needs. A browser never asks again for a script that
 * an import has lost, so all of them are fetched before: the import finds them in its cache, and what was lost comes
 * with the next try.
 */
export async function retryableImport<Module>(
  open: () => Promise<Module>,
  needed: string[] = [],
): Promise<Module> {
  await Promise.all(needed.map(loadOnce))
  return open()
}

function loadOnce(path: string): Promise<unknown> {
  const known = coming.get(path)
  if (known) return known

  const file = path.endsWith('.css') ? loadStyle(`/${path}`) : loadScript(`/${path}`)
  coming.set(path, file)
  file.catch(() => coming.delete(path))
  return file
}

async function loadScript(address: string): Promise<void> {
  if (document.querySelector(`script[src="${address}"]`) || (await isKept(address))) return

  const file = await fetch(address)
  if (!file.ok) throw new Error(`${address}: status ${file.status}`)
  await file.arrayBuffer()
}

/** A file that the app worker has can't get lost. Where the browser blocks what sites keep, it has none. */
async function isKept(address: string): Promise<boolean> {
  return Boolean(await window.caches?.match(address).catch(() => null))
}

/**
 * Styles stand in the order in which they were asked for, behind the app's own: so a page can give a shared component
 * another look. One that was lost leaves its place to the next try.
 */
function loadStyle(address: string): Promise<unknown> {
  const known = document.querySelector<HTMLLinkElement>(`link[href="${address}"]`)
  if (known?.rel === 'stylesheet') return Promise.resolve()

  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = address
  if (known) known.replaceWith(link)
  else document.querySelector('#app')!.before(link)
  return new Promise((resolve, reject) => {
    link.onload = resolve
    link.onerror = () => {
      link.rel = 'lost'
      reject(new Error(`${address} is lost`))
    }
  })
}
