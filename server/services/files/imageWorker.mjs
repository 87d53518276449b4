// A process that reads what users send. `imageWorkers.ts` begins it, and asks for one picture at a time.

import('sharp').catch(() => {}) // ready for the first one

process.on('message', async (task) => {
  const size = await read(task).catch(() => ({}))
  process.send({ ...size, memory: process.memoryUsage.rss() })
})

// The server has ended, in whatever way.
process.on('disconnect', killSelf)

async function read({ path, copy, seconds }) {
  const { default: sharp } = await import('sharp') // it may be missing for a moment, while a new version is installed
  sharp.concurrency(1)
  sharp.cache(false) // it keeps decoded pictures in memory, and saves no time here
  const timer = limitTime(seconds)
  try {
    if (!copy) return (await sharp(path).metadata()).autoOrient
    const { to, format, maxPixels, width, height } = copy
    return await sharp(path, { limitInputPixels: maxPixels })
      .autoOrient()
      .resize({ width, height, withoutEnlargement: true })
      .toFormat(format, { quality: 85 })
      .toFile(to)
  } finally {
    clearInterval(timer)
  }
}

/** Counts the processor's time, which a busy machine doesn't stretch. A reader that does nothing any more ends later. */
function limitTime(seconds) {
  const [startMs, cpuBefore] = [performance.now(), process.cpuUsage()]
  return setInterval(() => {
    const { user, system } = process.cpuUsage(cpuBefore)
    const cpuSeconds = (user + system) / 1e6
    const elapsedSeconds = (performance.now() - startMs) / 1e3
    if (cpuSeconds > seconds || elapsedSeconds > 20 * seconds) killSelf()
  }, 100)
}

/** At once: an ordinary exit waits for the picture that is being read. */
function killSelf() {
  process.kill(process.pid, 'SIGKILL')
}
