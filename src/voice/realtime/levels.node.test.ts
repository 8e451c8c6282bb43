import {createVirtualClock} from '../../../testing/virtualClock'
import type {SoundTrack} from '@/platform/types'
import {
  createInitialTandeoWaveformBars,
  getNativeCallRecordingMeteringTarget,
  getNextTandeoWaveformBars,
  getTandeoMeteringTarget,
  getTandeoPcmTarget,
  getTandeoSmartCaptureTarget,
  getWebRtcAudioLevel,
  readWebRtcWaveformAudioLevel,
  sampleLevels,
  synthesizeLevel,
} from './levels'

test('a bar rises quickly and falls slowly', () => {
  const row = createInitialTandeoWaveformBars()
  expect(getNextTandeoWaveformBars(row, 1)).toEqual([...row.slice(1), expect.closeTo(0.685)])
  expect(getNextTandeoWaveformBars(row, 0).at(-1)).toBeCloseTo(0.082)
  expect(getNextTandeoWaveformBars([], 1)).toEqual([expect.closeTo(0.08 + 0.92 * 0.65)])
})

const sound = (sample: number, count = 5000) => ({
  data: Int16Array.from({length: count}, (_, index) => (index % 2 ? sample : -sample)).buffer,
})

test.each<[string, number, number]>([
  ['empty buffer', getTandeoPcmTarget(sound(0, 0), 'int16'), 0],
  ['silence', getTandeoPcmTarget(sound(0), 'int16'), 0],
  ['loud speech', getTandeoPcmTarget(sound(16384), 'int16'), 1],
  ['quiet speech', getTandeoPcmTarget({data: new Float32Array([0.025, -0.025]).buffer}), 0.5],
  ['buffer with an incomplete sample', getTandeoPcmTarget({data: new ArrayBuffer(3)}, 'int16'), 0],
  ['-45 dB', getTandeoMeteringTarget(-45), 0],
  ['-25.5 dB', getTandeoMeteringTarget(-25.5), 0.5],
  ['0 dB', getTandeoMeteringTarget(0), 1],
  ['unknown decibels', getTandeoMeteringTarget(NaN), 0],
  ['amplitude 0.1', getTandeoSmartCaptureTarget(0.1), 0.379],
  ['amplitude 1', getTandeoSmartCaptureTarget(1), 1],
  ['negative amplitude', getTandeoSmartCaptureTarget(-1), 0.08],
  ['call at -20 dB', getNativeCallRecordingMeteringTarget(-20), 0.379],
  ['silent call', getNativeCallRecordingMeteringTarget(-160), 0.08],
  ['call with unknown decibels', getNativeCallRecordingMeteringTarget(NaN), 0.08],
])('%s', (_loudness, level, expected) => expect(level).toBeCloseTo(expected, 3))

test('only audio entries of a statistics report contain a level', () => {
  const report = (...entries: unknown[]) => new Map(entries.map((entry, index) => [index, entry]))
  const microphone = {type: 'media-source', audioLevel: 0.1}
  expect(getWebRtcAudioLevel(report(null, {kind: 'video', audioLevel: 1}, microphone))).toBeCloseTo(
    0.379,
    3,
  )
  expect(getWebRtcAudioLevel({a: {mediaType: 'audio', audioLevel: 1}})).toBe(1)
  expect(getWebRtcAudioLevel(report({type: 'inbound-rtp', audioLevel: 1}))).toBeNull()
  expect(getWebRtcAudioLevel(report({...microphone, audioLevel: '0.1'}))).toBeNull()
  expect(getWebRtcAudioLevel(undefined)).toBeNull()
})

const track = {} as SoundTrack
const loud = {a: {kind: 'audio', audioLevel: 1}}

test('the first source with a level is used', async () => {
  const sender = {getStats: async () => ({})}
  const pc = {getStats: async (of?: SoundTrack) => (of ? Promise.reject(new Error('x')) : loud)}
  expect(await readWebRtcWaveformAudioLevel({pc, sender, track})).toBe(1)
})

test('levels are sampled every 70 ms, one at a time, and stop at the end', async () => {
  const clock = createVirtualClock()
  const levels: number[] = []
  let answer = (_report: unknown) => {}
  const sender = {getStats: () => new Promise(resolve => (answer = resolve))}
  const pc = {getStats: async () => ({})}
  const stop = sampleLevels({pc, sender, track}, clock, level => levels.push(level))
  await clock.advance(200)
  expect(levels).toEqual([])
  answer({})
  await clock.advance(20)
  answer(loud)
  await clock.advance(70)
  expect(levels).toEqual([synthesizeLevel(1), 1])
  stop()
  answer(loud)
  await clock.advance(200)
  expect(levels).toHaveLength(2)
})
