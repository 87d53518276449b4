import { PlatformError } from '../errors'
import * as files from '../files'

/** The microphone as it records. It is free again after either of these. */
export interface Recording {
  /** Ends it, and keeps the sound as a file. */
  finish(): Promise<string>
  discard(): void
}

/** An insecure page has no microphone. */
export const canRecord = (): boolean => Boolean(navigator.mediaDevices && globalThis.MediaRecorder)

/** Begins to record, if the user lets the app; else rejects with "auth deny". */
export async function startRecording(): Promise<Recording> {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: true }).catch(({ name }: Error) => {
    throw new PlatformError('startRecording', name === 'NotAllowedError' ? 'auth deny' : 'no microphone')
  })
  const release = () => microphone.getTracks().forEach((track) => track.stop())
  try {
    const recorder = new MediaRecorder(microphone)
    const chunks: Blob[] = []
    const stopped = new Promise((resolve) => {
      recorder.ondataavailable = ({ data }) => chunks.push(data)
      recorder.onstop = resolve
    })
    recorder.start()

    const stop = () => {
      if (recorder.state !== 'inactive') recorder.stop() // it ends by itself when the microphone is taken away
      release()
    }
    return {
      discard: stop,
      async finish() {
        stop()
        await stopped
        const { toMp3 } = await import('./mp3')
        return files.save(await toMp3(new Blob(chunks)), 'voice.mp3')
      },
    }
  } catch {
    release()
    throw new PlatformError('startRecording', 'not supported')
  }
}
