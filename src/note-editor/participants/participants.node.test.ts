/*
 * Checks that the header list removes duplicates while the card list keeps them.
 */
import type {ShareMember} from '../sharing/shareAccess'
import {noteCardParticipants, noteHeaderParticipants} from './participants'

const member = (userId: string) => ({userId}) as ShareMember

test('the header shows every other user once', () => {
  // `me` is the current user, the empty ID is skipped, and the second `anna` is a duplicate, so
  // one member remains.
  const members = ['me', 'anna', '', 'anna'].map(member)
  expect(noteHeaderParticipants(members, 'me')).toEqual([member('anna')])
  expect(noteHeaderParticipants(members, null)).toEqual([])
})

test('a card shows all collaborators except the current user', () => {
  const collaborators = ['me', 'anna', 'anna'].map(userId => ({userId}))
  expect(noteCardParticipants({collaborators}, 'me')).toHaveLength(2)
  expect(noteCardParticipants({}, 'me')).toEqual([])
})
