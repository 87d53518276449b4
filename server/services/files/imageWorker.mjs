// Worker process that measures and resizes uploaded images. `imageWorkers.ts` sends it one task at a time.

/** The longest side of a WebP image, in pixels. Screenshots of long pages may be longer. */
const MAX_WEBP_SIDE = 16_383

/** Looks like a JPEG of quality 85, and has half its size. */
const WEBP_QUALITY = 75

import('sharp').catch(() => {}) // preloads the library for the first task

process.on('message', async (task) => {
  const size = await measureOrResize(task).catch(() => ({}))
  process.send({ ...size, memory: process.memoryUsage.rss() })
})

// The worker ends with the server, even after a crash.
process.on('disconnect', killSelf)

async function measureOrResize({ path, copy, seconds }) {
  const { default: sharp } = await import('sharp') // sharp may be missing during an update
  sharp.concurrency(1)
  sharp.cache(false) // the cache keeps decoded images in memory, and saves no time here
  const timer = limitTime(seconds)
  try {
    if (!copy) return (await sharp(path).metadata()).autoOrient
    const { to, maxPixels, width = MAX_WEBP_SIDE, height = MAX_WEBP_SIDE } = copy
    return await sharp(path, { limitInputPixels: maxPixels })
      .autoOrient()
      .resize({ width, height, fit: 'inside', withoutEnlargement: true })
      .webp({ quality: WEBP_QUALITY })
      .toFile(to)
  } finally {
    clearInterval(timer)
  }
}

/**
 * Timeout in CPU time: waiting on a busy machine doesn't count. A worker that hangs without using the CPU is
 * stopped after 20 times as long.
 */
function limitTime(seconds) {
  const [startMs, cpuBefore] = [performance.now(), process.cpuUsage()]
  return setInterval(() => {
    const { user, system } = process.cpuUsage(cpuBefore)
    const cpuSeconds = (user + system) / 1e6
    const elapsedSeconds = (performance.now() - startMs) / 1e3
    if (cpuSeconds > seconds || elapsedSeconds > 20 * seconds) process.send({ isTimeout: true }, killSelf)
  }, 100)
}

/** An ordinary exit would wait for the current image. */
function killSelf() {
  process.kill(process.pid, 'SIGKILL')
}
