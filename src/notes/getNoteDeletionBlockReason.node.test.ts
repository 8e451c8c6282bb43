/*
 * Runs a table of notes through getNoteDeletionBlockReason as user 'anna', whose only project is
 * 'home', and expects null or one of two copy strings.
 */
import type {Note} from '@/data/types'
import {notesScreenCopy} from './copy'
import {getNoteDeletionBlockReason} from './getNoteDeletionBlockReason'

const {readOnly, deletedByOwner} = notesScreenCopy
/**
 * Ben owns the note, so Anna's role picks the reason unless a matching project lifts the block
 * first.
 */
const guest = (role: string) => ({userId: 'ben', collaborators: [{userId: 'anna', role}]})

test.each<[string, object, string | null]>([
  ['her own note', {userId: 'anna'}, null],
  ["a note that isn't on the service yet", {}, null],
  ['a note in a shared project', {userId: 'ben', workspaceId: 'home'}, null],
  ['a note shared with her as a viewer', guest('viewer'), readOnly],
  ['a note shared with her as an editor', guest('editor'), deletedByOwner],
  [
    "a note in a project that she isn't a member of",
    {...guest('viewer'), workspaceId: 'work'},
    readOnly,
  ],
])('whether Anna can delete %s', (_which, note, reason) => {
  expect(getNoteDeletionBlockReason(note as Note, 'anna', [{id: 'home'}])).toBe(reason)
})
