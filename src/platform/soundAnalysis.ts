import {createLevelMeter} from './soundLevels'
import type {SoundAnalysis} from './types'

export const soundAnalysis: SoundAnalysis = {
  async analyze(uri, bars) {
    const {streamAudioData} = await import('@siteed/audio-studio')
    const meter = createLevelMeter()
    const {durationMs} = await streamAudioData(
      {fileUri: uri, channels: 1, targetSampleRate: 8000, chunkDurationMs: 250},
      {onChunk: ({samples}) => meter.add(samples)},
    )
    return {amplitudes: meter.bars(bars), durationMs}
  },
}
