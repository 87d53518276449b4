/** Address → that the file is there. */
const loads = new Map<string, Promise<unknown>>()

/**
 * The build puts this around each `import()`, with the files that it needs. A browser never asks again for a script that
 * an import has lost, so all of them are fetched before: the import finds them in its cache, and what was lost comes
 * with the next try.
 */
export async function retryableImport<Module>(
  load: () => Promise<Module>,
  paths: string[] = [],
): Promise<Module> {
  await Promise.all(paths.map(loadOnce))
  return load()
}

function loadOnce(path: string): Promise<unknown> {
  const known = loads.get(path)
  if (known) return known

  const file = path.endsWith('.css') ? loadStyle(`/${path}`) : loadScript(`/${path}`)
  loads.set(path, file)
  file.catch(() => loads.delete(path))
  return file
}

async function loadScript(url: string): Promise<void> {
  if (document.querySelector(`script[src="${url}"]`) || (await isCached(url))) return

  const file = await fetch(url)
  if (!file.ok) throw new Error(`${url}: status ${file.status}`)
  await file.arrayBuffer()
}

/** A file that the app worker has can't get lost. Where the browser blocks what sites keep, it has none. */
async function isCached(url: string): Promise<boolean> {
  return Boolean(await window.caches?.match(url).catch(() => null))
}

/**
 * Styles stand in the order in which they were asked for, behind the app's own: so a page can give a shared component
 * another look. One that was lost leaves its place to the next try.
 */
function loadStyle(url: string): Promise<unknown> {
  const known = document.querySelector<HTMLLinkElement>(`link[href="${url}"]`)
  if (known?.rel === 'stylesheet') return Promise.resolve()

  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = url
  if (known) known.replaceWith(link)
  else document.querySelector('#app')!.before(link)
  return new Promise((resolve, reject) => {
    link.onload = resolve
    link.onerror = () => {
      link.rel = 'lost'
      reject(new Error(`${url} is lost`))
    }
  })
}
