import type {Note} from '@/data/types'
import {getLatestNormalEventLinkedNote} from './eventNotes'

const note = (id: string, fields: object = {}): Note => ({
  id,
  title: '',
  text: '',
  content: {type: 'doc', content: []},
  eventId: 'e',
  createdAt: '2026-05-03T10:00:00Z',
  ...fields,
})

test.each([
  ['the most recently updated one', [note('old'), note('new', {updatedAt: '2026-06-01'})], 'new'],
  ['the first of two with equal dates', [note('first'), note('second')], 'first'],
  ['no note of another event', [note('other', {eventId: 'f'})], null],
  ['no call note', [note('call', {kind: ' CALL '})], null],
  ['no voice note', [note('voice', {noteType: 'Voice-Note'})], null],
  ['no note with a recording', [note('audio', {audioUrl: '/a.webm'})], null],
  ['no archived note', [note('gone', {archivedAt: '2026-06-01'})], null],
  [
    'a written note, even if there is a recording',
    [note('audio', {audio: {}}), note('written')],
    'written',
  ],
])('the note of an event: %s', (_what, notes, id) => {
  expect(getLatestNormalEventLinkedNote(notes, 'e')?.id ?? null).toBe(id)
})
