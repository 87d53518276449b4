const loads = new Map<string, Promise<unknown>>()

/**
 * Makes dynamic imports retryable; the build wraps each `import()` in this. Browsers never retry a module
 * that failed to download. So its files are fetched first, and `import()` finds them in the HTTP cache.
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

/** Whether the service worker has the file. `caches` is missing or fails if the browser blocks site data. */
async function isCached(url: string): Promise<boolean> {
  return Boolean(await window.caches?.match(url).catch(() => null))
}

/**
 * Adds a stylesheet after the app's own, in the order of the calls, so that a page can restyle a shared
 * component. A failed one keeps its place for the next try.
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
