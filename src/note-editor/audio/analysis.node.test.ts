import {files} from '@/platform/files'
import {soundAnalysis} from '@/platform/soundAnalysis'
import {
  analyzeRemoteAudioFile,
  createAudioFileAnalysis,
  normalizeAudioFileWaveform,
  resolveRemoteAudioAnalysisRequest,
} from './analysis'

const headers = {Authorization: 'Bearer secret'}

test.each([
  ['a path', '/media/a.m4a', 'https://api.test/v1', 'https://api.test/media/a.m4a', true],
  ['a path below', 'media/a.m4a', 'https://api.test/v1/', 'https://api.test/v1/media/a.m4a', true],
  ['the service', 'https://api.test/a', 'https://api.test', 'https://api.test/a', true],
  ['another port', 'https://api.test:8443/a', 'https://api.test', 'https://api.test:8443/a', false],
  ['another server', 'https://evil.test/a', 'https://api.test', 'https://evil.test/a', false],
])('credentials are only sent to the service: %s', (_situation, audio, api, url, isTrusted) => {
  expect(resolveRemoteAudioAnalysisRequest(audio, api, headers)).toEqual(
    isTrusted ? {url, headers} : {url},
  )
})

test.each([['file:///data/secret'], ['javascript:alert(1)'], ['http://'], ['data:audio/wav,x']])(
  '%s is not requested',
  address => {
    expect(resolveRemoteAudioAnalysisRequest(address, 'https://api.test', headers)).toBeNull()
  },
)

test('levels are interpolated to the number of bars', () => {
  const rising = normalizeAudioFileWaveform([0, 1])
  expect(rising).toHaveLength(120)
  expect([rising[0], rising[119]]).toEqual([0, 1])
  expect(rising[60]).toBeCloseTo(60 / 119)
  expect(new Set(normalizeAudioFileWaveform([]))).toEqual(new Set([0]))
  expect(new Set(normalizeAudioFileWaveform([0.5]))).toEqual(new Set([0.5]))
  expect(normalizeAudioFileWaveform([2, -1, Number.NaN]).at(-1)).toBe(0)
  expect(createAudioFileAnalysis([], Number.NaN)).toMatchObject({durationMs: 0, durationSeconds: 0})
})

describe('a recording on the service', () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation(() => {})
  const remove = jest.spyOn(files, 'remove').mockResolvedValue()
  const download = jest.spyOn(files, 'download')
  const analyze = jest.spyOn(soundAnalysis, 'analyze')
  beforeEach(() => jest.clearAllMocks())
  afterAll(() => jest.restoreAllMocks())

  test.each([
    ['https://api.test/a.m4a?token=1', /\.m4a$/],
    ['https://api.test/recording', /\.audio$/],
  ])('%s is analyzed and its temporary file is removed', async (url, name) => {
    download.mockResolvedValue('file:///cache/a')
    analyze.mockResolvedValue({amplitudes: [1], durationMs: 1500})
    expect(await analyzeRemoteAudioFile(url, {headers})).toMatchObject({durationSeconds: 1.5})
    expect(download).toHaveBeenCalledWith(url, expect.stringMatching(name), expect.anything())
    expect(remove).toHaveBeenCalledWith('file:///cache/a')
  })

  test('for an undecodable recording the result is null and the file is removed', async () => {
    download.mockResolvedValue('file:///cache/a')
    analyze.mockRejectedValue(new Error('no sound'))
    expect(await analyzeRemoteAudioFile('https://api.test/a')).toBeNull()
    expect(remove).toHaveBeenCalled()
  })

  test('aborting logs no warning', async () => {
    download.mockImplementation(async (_url, _name, {signal}) => {
      signal.throwIfAborted()
      return ''
    })
    const controller = new AbortController()
    controller.abort()
    const {signal} = controller
    expect(await analyzeRemoteAudioFile('https://api.test/a', {signal})).toBeNull()
    expect(warn).not.toHaveBeenCalled()
  })
})
