import type {Note} from '@/data/types'
import {notesScreenCopy} from './copy'
import {getNoteDeletionBlockReason} from './getNoteDeletionBlockReason'

const {readOnly, deletedByOwner} = notesScreenCopy
const guest = (role: string) => ({userId: 'ben', collaborators: [{userId: 'anna', role}]})

test.each<[string, object, string | null]>([
  ['her own', {userId: 'anna'}, null],
  ['one that only this device knows', {}, null],
  ['one of a common project', {userId: 'ben', workspaceId: 'home'}, null],
  ['one that she may read', guest('viewer'), readOnly],
  ['one that she may write in', guest('editor'), deletedByOwner],
  ['one of a project that she isn’t in', {...guest('viewer'), workspaceId: 'work'}, readOnly],
])('whether Anna can delete %s', (_which, note, reason) => {
  expect(getNoteDeletionBlockReason(note as Note, 'anna', [{id: 'home'}])).toBe(reason)
})
