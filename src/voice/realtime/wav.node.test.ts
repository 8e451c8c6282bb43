import type {Files, FileWriter, SoundBuffer} from '@/platform/types'
import {createVirtualClock} from '../../../testing/virtualClock'
import {
  applyCaptureGain,
  audioBufferToCapturedPcm,
  createWavRecording,
  recoverWavRecording,
} from './wav'

const sound = (samples: number[], rest: Omit<SoundBuffer, 'data'> = {}): SoundBuffer => ({
  data: Int16Array.from(samples).buffer,
  ...rest,
})

test.each<[string, SoundBuffer, number[]]>([
  ['the expected format', sound([1, -2]), [1, -2]],
  ['two channels', sound([1, 2, -1, -2, 9], {channels: 2}), [2, -1]],
  ['twice the sample rate', sound([1, 2, 3, 4, 5], {sampleRate: 48000}), [1, 3]],
  [
    'two thirds of the sample rate',
    sound([0, 30, 60, 90], {sampleRate: 16000}),
    [0, 20, 40, 60, 80, 90],
  ],
  ['no sample rate', sound([1, 2], {sampleRate: 0, channels: 0}), [1, 2]],
  ['a negative sample rate', sound([1, 2], {sampleRate: -1}), [1, 2]],
  ['nothing', sound([], {sampleRate: 48000}), []],
])('audio with %s', (_how, buffer, samples) => {
  expect([...audioBufferToCapturedPcm(buffer)]).toEqual(samples)
})

test.each([
  [1.75, [32767, -32768, 2]],
  [0.5, [20000, -20000, 1]],
  [5, [32767, -32768, 3]],
])('a gain of %s', (gain, samples) => {
  expect([...applyCaptureGain(Int16Array.of(20000, -20000, 1), gain)]).toEqual(samples)
})

test('a recording is a WAV file with its length in the header', async () => {
  const written: Uint8Array[] = []
  const file: FileWriter = {
    append: bytes => void written.push(bytes),
    finish(head) {
      written.unshift(head)
      return 'file:///sound.wav'
    },
    discard() {},
    leave() {},
  }
  const create = jest.fn(async () => file)
  const recording = await createWavRecording(
    {create},
    createVirtualClock('2025-03-10T09:00:00.000Z'),
  )
  // 1.5 seconds in two buffers.
  recording.append(sound(Array.from({length: 24000}, () => 0)), 1)
  recording.append(sound(Array.from({length: 12000}, () => 16384)), 1)
  expect(recording.finish(' Milk\n')).toEqual({
    uri: 'file:///sound.wav',
    durationSeconds: 2,
    transcript: 'Milk',
    waveform: [0, 1],
  })
  expect(create).toHaveBeenCalledWith('tandeo-note-audio-1741597200000.wav', {
    type: 'audio/wav',
    headLength: 44,
    isPersistent: false,
  })
  const bytes = Buffer.concat(written)
  expect(bytes).toHaveLength(44 + 72000)
  expect(bytes.subarray(0, 44).toString('latin1')).toBe(
    'RIFF\x64\x19\x01\x00WAVEfmt \x10\x00\x00\x00\x01\x00\x01\x00\xc0\x5d\x00\x00\x80\xbb\x00\x00\x02\x00\x10\x00data\x40\x19\x01\x00',
  )
  expect(bytes.readInt16LE(44 + 48000)).toBe(16384)
})

test("a recording interrupted by the app's termination is recovered only for its owner", async () => {
  const disk = new Map<string, Uint8Array[]>()
  const files: Pick<Files, 'create' | 'recover'> = {
    async create(name, {isPersistent}) {
      const pieces: Uint8Array[] = []
      if (isPersistent) disk.set(name, pieces)
      return {
        append: bytes => void pieces.push(bytes),
        finish: () => name,
        discard() {},
        leave() {},
      }
    },
    async recover(beginning, {createHead}) {
      const name = [...disk.keys()].find(one => one.startsWith(beginning))
      if (name === undefined) return null
      const content = Buffer.concat(disk.get(name)!)
      expect(Buffer.from(createHead(content.length)).readUInt32LE(40)).toBe(content.length)
      return {uri: name, contentLength: content.length}
    },
  }
  const clock = createVirtualClock()
  const recording = await createWavRecording(files, clock, 'anna@boat@')
  for (let second = 0; second < 3; second += 1) {
    recording.append(sound(Array.from({length: 24000}, () => second)), 1)
  }
  for (const other of ['ann@boat@', 'anna@boa@']) {
    expect(await recoverWavRecording(files, other)).toBeNull()
  }
  expect(await recoverWavRecording(files, 'anna@boat@')).toMatchObject({durationSeconds: 3})
})
