import { createEncoder } from 'wasm-media-encoders'
import encoderUrl from 'wasm-media-encoders/wasm/mp3?url'

/** Enough for a voice. */
const SAMPLE_RATE_HZ = 16_000
const BITRATE_KBPS = 48

/** A recorded voice in the one form that every phone plays: each browser records in another. */
export async function toMp3(recorded: Blob): Promise<Blob> {
  const [sound, encoder] = await Promise.all([
    new OfflineAudioContext(1, 1, SAMPLE_RATE_HZ).decodeAudioData(await recorded.arrayBuffer()),
    createEncoder('audio/mpeg', encoderUrl),
  ])
  encoder.configure({ channels: 1, sampleRate: SAMPLE_RATE_HZ, bitrate: BITRATE_KBPS })
  // The encoder gives out its own memory, which the next step writes over.
  const voice = encoder.encode([sound.getChannelData(0)]).slice()
  return new Blob([voice, encoder.finalize().slice()], { type: 'audio/mpeg' })
}
