import type {Note} from '../types'
import {
  formatNoteAudioDuration,
  getNoteAudioMetadata,
  isAudioNote,
  isCallRecordingNote,
} from './audioMetadata'

const note = (fields: object) => fields as Partial<Note>

test.each([
  ['a voice note in any spelling', {kind: '  VOICE-NOTE '}, true],
  ['a text with a recording in it', {kind: 'text', audioUrl: 'https://a.b/c'}, false],
  ['a custom note of a call', {kind: 'custom', type: 'call'}, false],
  ['a call whose first kind is blank', {kind: '', type: 'call'}, true],
  ['an unknown kind without other fields', {kind: 'sketch'}, false],
  ['an unknown kind for an event', {kind: 'sketch', eventId: 'e'}, true],
  ['only a source', {source: 'Zoom', participantCount: 3}, false],
  ['a duration of 0', {audioDuration: 0}, true],
])('%s is a recording: see the last column', (_situation, fields, expected) => {
  expect(isAudioNote(note(fields))).toBe(expected)
})

test('a call is recognized by any of its kind fields', () => {
  expect(isCallRecordingNote(note({kind: 'custom', type: 'Call'}))).toBe(true)
  expect(isCallRecordingNote(note({kind: 'voice'}))).toBe(false)
})

test("the note's own fields take precedence over the nested object", () => {
  const metadata = getNoteAudioMetadata(
    note({id: 'n', audio: {id: 'a', duration: 30, url: ' https://a.b/c '}, audioDuration: '45'}),
  )
  expect(metadata).toEqual({id: 'a', duration: 45, audioUrl: 'https://a.b/c'})
})

test('an invalid number is ignored', () => {
  expect(getNoteAudioMetadata(note({duration: '5 min', durationSeconds: '95'}))?.duration).toBe(95)
})

test.each([
  [5, '0:05'],
  [605, '10:05'],
  [59.5, '1:00'],
  [3600, '1:00:00'],
  [3725, '1:02:05'],
  [0.4, '0:00'],
  [0, ''],
  [-3, ''],
  ['95', ''],
])('%s seconds are formatted as "%s"', (seconds, expected) => {
  expect(formatNoteAudioDuration(seconds)).toBe(expected)
})
