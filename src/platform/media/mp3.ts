import { createEncoder } from 'wasm-media-encoders'
import encoderUrl from 'wasm-media-encoders/wasm/mp3?url'

/** Enough for a voice. */
const SAMPLE_RATE_HZ = 16_000
const BITRATE_KBPS = 48

/** Converts a voice recording to MP3, which every phone plays. Browsers record in different formats. */
export async function toMp3(recorded: Blob): Promise<Blob> {
  const [sound, encoder] = await Promise.all([
    new OfflineAudioContext(1, 1, SAMPLE_RATE_HZ).decodeAudioData(await recorded.arrayBuffer()),
    createEncoder('audio/mpeg', encoderUrl),
  ])
  encoder.configure({ channels: 1, sampleRate: SAMPLE_RATE_HZ, bitrate: BITRATE_KBPS })
  // The encoder returns a view of its own memory, which the next call overwrites.
  const voice = encoder.encode([sound.getChannelData(0)]).slice()
  return new Blob([voice, encoder.finalize().slice()], { type: 'audio/mpeg' })
}
