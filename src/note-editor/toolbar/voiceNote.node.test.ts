import type {ApiFetch} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {flushPromises} from '../../../testing/virtualClock'
import type {NoteAudioBlockAttributes} from '../kit/messages'
import {createVoiceNote} from './voiceNote'

beforeAll(() => i18n.setLanguage('en'))
const warn = jest.spyOn(console, 'warn').mockImplementation(() => {})
afterAll(() => warn.mockRestore())

interface RecordingOptions {
  isDraft?: boolean
  isSessionOver?: boolean
  /** Whether the editor page doesn't accept blocks yet. */
  isPageUnavailable?: boolean
}

function record(
  replies: unknown[],
  {isDraft = false, isSessionOver = false, isPageUnavailable = false}: RecordingOptions = {},
) {
  const inserted: NoteAudioBlockAttributes[] = []
  const log: string[] = []
  const stored = {transcript: null as string | null}
  const note = createVoiceNote({
    apiFetch: (async () => {
      log.push('upload')
      const answer = await replies.shift()
      if (answer instanceof Error) throw answer
      return answer
    }) as ApiFetch,
    stopRecording: async () => ({
      uri: 'data:audio/wav;base64,AAAA',
      durationSeconds: 7,
      transcript: 'Buy sails',
    }),
    cancelRecording: async () => void log.push('cancel'),
    recordingSeconds: () => 7,
    lastTranscript: () => '',
    async insert(block) {
      if (isPageUnavailable) return new Promise<never>(() => {})
      inserted.push(block)
    },
    isDraft: () => isDraft,
    isSessionOver: () => isSessionOver,
    persistTranscript: found => void (stored.transcript = found && found.transcript),
    removeFile: () => void log.push('removed'),
    releaseFile: () => void log.push('released'),
    wait: async () => {},
  })
  return {note, inserted, log, stored}
}

const reply = {id: 'a1', audioUrl: ' https://a.b/c.wav ', duration: 7200}

test('a recording is inserted as a block with its transcript', async () => {
  const {note, inserted, log} = record([reply])
  note.dictate(' Buy two sails ')
  await note.finish()
  expect(inserted).toEqual([
    expect.objectContaining({
      id: 'a1',
      audioUrl: 'https://a.b/c.wav',
      duration: 7200,
      transcriptStatus: 'ready',
      transcript: 'Buy two sails',
    }),
  ])
  expect(log).toEqual(['upload', 'removed'])
})

test('a recording whose upload failed is kept and can be retried', async () => {
  const {note, inserted, log} = record([new Error('offline'), {}, reply])
  await note.finish()
  expect(note.get()).toMatchObject({canRetry: true, error: 'Could not create the audio block'})
  await note.finish()
  expect(note.get()).toMatchObject({
    canRetry: true,
    error: 'The server did not return an audio link',
  })
  await note.finish()
  expect(inserted).toHaveLength(1)
  expect(log).toEqual(['upload', 'upload', 'upload', 'removed'])
})

test('a response after the timeout still inserts the recording, unless it was discarded', async () => {
  jest.useFakeTimers({doNotFake: ['setImmediate']})
  for (const isDiscarded of [false, true]) {
    let answer: (value: unknown) => void = () => {}
    const {note, inserted} = record([new Promise(resolve => (answer = resolve))])
    const finishing = note.finish()
    await flushPromises()
    jest.advanceTimersByTime(45_000)
    await finishing
    expect(note.get().error).toBe('Saving the audio took too long')
    if (isDiscarded) await note.cancel()
    answer(reply)
    await flushPromises()
    expect(inserted).toHaveLength(isDiscarded ? 0 : 1)
  }
  jest.useRealTimers()
})

test.each([
  ['stays on the device with its transcript', false, 'released', 'Buy sails'],
  ['is deleted with a draft', true, 'removed', null],
])(
  'a finished recording that the note doesn’t have yet %s',
  async (_what, isDraft, outcome, kept) => {
    const {note, log, stored} = record([reply], {isDraft, isPageUnavailable: true})
    void note.finish()
    await flushPromises()
    expect(note.get()).toMatchObject({isFinishing: true, canCloseNote: !isDraft})
    await note.leave()
    expect(log).toEqual(['upload', outcome, 'cancel'])
    expect(stored.transcript).toBe(kept)
  },
)

describe('a recording from before the app was terminated', () => {
  const cutOff = {uri: 'data:audio/wav;base64,AAAA', durationSeconds: 42, transcript: ''}

  test('is inserted with its stored transcript', async () => {
    const {note, inserted, stored} = record([reply])
    await note.restore({...cutOff, transcript: 'Three sails'})
    expect(inserted).toEqual([expect.objectContaining({transcript: 'Three sails'})])
    expect(stored.transcript).toBeNull()
  })

  test('is uploaded and inserted automatically', async () => {
    const {note, inserted, log} = record([{id: 'a1', url: '/c.wav', transcript: 'Two sails'}])
    await note.restore(cutOff)
    expect(inserted).toEqual([expect.objectContaining({duration: 42, transcript: 'Two sails'})])
    expect(log).toEqual(['upload', 'removed'])
    expect(note.get()).toMatchObject({isFinishing: false, restoredSeconds: null})
  })

  test.each([
    ['stays on the device when the note is closed', 'leave', 'released'],
    ['is deleted when the user discards it', 'cancel', 'removed'],
  ] as const)('%s, if the upload failed', async (_what, end, outcome) => {
    const {note, inserted, log} = record([new Error('offline')])
    await note.restore(cutOff)
    expect(note.get()).toMatchObject({canRetry: true, restoredSeconds: 42})
    await note[end]()
    expect(inserted).toEqual([])
    expect(log).toEqual(['upload', outcome, 'cancel'])
  })
})

test('a finished recording of a draft is kept if the session has ended', async () => {
  const {note, log} = record([reply], {isDraft: true, isSessionOver: true, isPageUnavailable: true})
  void note.finish()
  await flushPromises()
  await note.leave()
  expect(log).toEqual(['upload', 'released', 'cancel'])
})
