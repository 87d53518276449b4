import { PlatformError } from '../errors'
import * as files from '../files'

/** A running recording. Both methods release the microphone. */
export interface Recording {
  /** Stops recording and saves the sound as a file. */
  finish(): Promise<string>
  discard(): void
}

/** Insecure pages have no microphone. */
export const canRecord = (): boolean => Boolean(navigator.mediaDevices && globalThis.MediaRecorder)

/** Asks for the microphone and starts recording. Rejects with "auth deny" if the user refuses. */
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
      if (recorder.state !== 'inactive') recorder.stop() // it stops by itself when the microphone is disconnected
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
