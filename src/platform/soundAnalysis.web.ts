import {createLevelMeter} from './soundLevels'
import type {SoundAnalysis} from './types'

const SAMPLE_RATE = 8000
const CHUNK_LENGTH = SAMPLE_RATE / 4

export const soundAnalysis: SoundAnalysis = {
  async analyze(uri, bars) {
    const file = await (await fetch(uri)).arrayBuffer()
    const sound = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(file)
    const samples = sound.getChannelData(0)
    const meter = createLevelMeter()
    for (let start = 0; start < samples.length; start += CHUNK_LENGTH)
      meter.add(samples.subarray(start, start + CHUNK_LENGTH))
    return {amplitudes: meter.bars(bars), durationMs: sound.duration * 1000}
  },
}
