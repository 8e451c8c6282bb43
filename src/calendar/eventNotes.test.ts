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
  ['the newest by its last change', [note('old'), note('new', {updatedAt: '2026-06-01'})], 'new'],
  ['the first of two of one age', [note('first'), note('second')], 'first'],
  ['none of another event', [note('other', {eventId: 'f'})], null],
  ['none of a call', [note('call', {kind: ' CALL '})], null],
  ['none that was spoken', [note('voice', {noteType: 'Voice-Note'})], null],
  ['none with a recording', [note('audio', {audioUrl: '/a.webm'})], null],
  ['none that was archived', [note('gone', {archivedAt: '2026-06-01'})], null],
  ['one beside a recording', [note('audio', {audio: {}}), note('written')], 'written'],
])('the note of an event: %s', (_what, notes, id) => {
  expect(getLatestNormalEventLinkedNote(notes, 'e')?.id ?? null).toBe(id)
})
