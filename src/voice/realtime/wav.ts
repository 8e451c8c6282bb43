import type {Clock, Files, SoundBuffer} from '@/platform/types'
import {getTandeoPcmTarget, toInt16} from './levels'

export interface VoiceRecordingResult {
  /** WAV file, which the caller must delete. */
  uri: string
  durationSeconds: number
  transcript: string
  /** The volume level of each audio buffer, from 0 to 1. */
  waveform: readonly number[]
}

const CAPTURE_SAMPLE_RATE = 24000
const BYTES_PER_SAMPLE = Int16Array.BYTES_PER_ELEMENT
const BYTES_PER_SECOND = CAPTURE_SAMPLE_RATE * BYTES_PER_SAMPLE
const HEADER_LENGTH = 44
const MAX_CAPTURE_GAIN = 3

export function createWavHeader(dataLength: number): Uint8Array {
  const view = new DataView(new ArrayBuffer(HEADER_LENGTH))
  const writeName = (offset: number, name: string) => {
    for (let index = 0; index < name.length; index++) {
      view.setUint8(offset + index, name.charCodeAt(index))
    }
  }
  const write16 = (offset: number, value: number) => view.setUint16(offset, value, true)
  const write32 = (offset: number, value: number) => view.setUint32(offset, value, true)
  writeName(0, 'RIFF')
  write32(4, HEADER_LENGTH - 8 + dataLength)
  writeName(8, 'WAVEfmt ')
  write32(16, 16)
  write16(20, 1) // PCM
  write16(22, 1) // channels
  write32(24, CAPTURE_SAMPLE_RATE)
  write32(28, BYTES_PER_SECOND)
  write16(32, BYTES_PER_SAMPLE)
  write16(34, BYTES_PER_SAMPLE * 8)
  writeName(36, 'data')
  write32(40, dataLength)
  return new Uint8Array(view.buffer)
}

function mixDown(samples: Int16Array, channels: number) {
  if (channels <= 1) return samples
  return Int16Array.from({length: Math.floor(samples.length / channels)}, (_, frame) => {
    let sum = 0
    for (let channel = 0; channel < channels; channel++) sum += samples[frame * channels + channel]!
    return Math.round(sum / channels)
  })
}

function resample(samples: Int16Array, sampleRate: number) {
  if (sampleRate === CAPTURE_SAMPLE_RATE || sampleRate < 0 || samples.length === 0) return samples
  const ratio = sampleRate / CAPTURE_SAMPLE_RATE
  const last = samples.length - 1
  return Int16Array.from({length: Math.max(1, Math.floor(samples.length / ratio))}, (_, index) => {
    const position = index * ratio
    const before = Math.floor(position)
    const sample = samples[before]!
    const next = samples[Math.min(last, before + 1)]!
    return Math.round(sample + (next - sample) * (position - before))
  })
}

/** Converts audio from any device format to mono at our sample rate. */
export const audioBufferToCapturedPcm = ({data, channels, sampleRate}: SoundBuffer): Int16Array =>
  resample(mixDown(toInt16(data), channels || 1), sampleRate || CAPTURE_SAMPLE_RATE)

export function applyCaptureGain(samples: Int16Array, gain: number): Int16Array {
  const factor = Math.max(1, Math.min(MAX_CAPTURE_GAIN, gain))
  if (factor === 1) return samples
  return samples.map(sample => Math.max(-32768, Math.min(32767, Math.round(sample * factor))))
}

const WAV_FORMAT = {type: 'audio/wav', headLength: HEADER_LENGTH}
const toSeconds = (length: number) => Math.max(1, Math.round(length / BYTES_PER_SECOND))

/** Records audio to a new WAV file. With an `owner`, the file survives the app's termination. */
export async function createWavRecording(
  files: Pick<Files, 'create'>,
  clock: Clock,
  owner?: string,
) {
  const file = await files.create(`${owner ?? ''}tandeo-note-audio-${clock.now()}.wav`, {
    ...WAV_FORMAT,
    isPersistent: owner !== undefined,
  })
  const waveform: number[] = []
  let length = 0
  let isFinished = false
  return {
    append(buffer: SoundBuffer, gain: number) {
      const samples = applyCaptureGain(audioBufferToCapturedPcm(buffer), gain)
      file.append(new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength))
      length += samples.byteLength
      waveform.push(getTandeoPcmTarget(buffer, 'int16'))
    },
    finish(transcript: string): VoiceRecordingResult {
      const uri = file.finish(createWavHeader(length))
      isFinished = true
      return {
        uri,
        durationSeconds: toSeconds(length),
        transcript: transcript.trim(),
        waveform,
      }
    },
    /** Deletes the file, unless it was already returned by `finish`. */
    discard() {
      if (!isFinished) file.discard()
    },
    /** Leaves the file to `recoverWavRecording`, unless it was already returned by `finish`. */
    leave() {
      if (!isFinished) file.leave()
    },
  }
}

/**
 * Returns a recording of this owner that was interrupted by the app's termination. Each is returned
 * only once.
 */
export async function recoverWavRecording(files: Pick<Files, 'recover'>, owner: string) {
  const found = await files.recover(owner, {...WAV_FORMAT, createHead: createWavHeader})
  return found && {uri: found.uri, durationSeconds: toSeconds(found.contentLength)}
}

export type WavRecording = Awaited<ReturnType<typeof createWavRecording>>
