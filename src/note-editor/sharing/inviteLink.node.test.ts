import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {acceptShareInvite, getShareInvite, inviteRoute, normalizeShareInvite} from './inviteLink'

const NOW = Date.parse('2025-03-10T12:00:00Z')

test.each([
  [
    'nothing',
    null,
    {status: 'unknown', role: null, resource: {id: null, kind: 'note', title: null}},
  ],
  ['a state of its own', {status: 'sent'}, {status: 'unknown'}],
  ['one whose time is over', {status: 'pending', expiresAt: '2025-03-09'}, {status: 'expired'}],
  ['one accepted in time', {status: 'accepted', expiresAt: '2025-03-09'}, {status: 'accepted'}],
  ['a role that nobody is invited with', {role: 'owner'}, {role: null}],
  [
    'the innermost layer',
    {role: 'viewer', invite: {role: 'editor'}, data: {invite: {role: 'commenter'}}},
    {role: 'commenter'},
  ],
  ['an empty layer', {invite: {role: 'editor'}, data: {invite: {}}}, {role: 'editor'}],
  [
    'blank names',
    {resource: {id: ' ', title: ''}, note: {id: ' n ', name: 'Boat'}, resourceTitle: 'Other'},
    {resource: {id: 'n', kind: 'note', title: 'Boat'}},
  ],
])('an invitation: %s', (_situation, reply, expected) => {
  expect(normalizeShareInvite(reply, 'token', 'note', NOW)).toMatchObject(expected)
})

test('a token stays one piece of the address, whatever it holds', async () => {
  const asked: string[] = []
  const apiFetch: ApiFetch = async path => {
    asked.push(path)
    if (path.startsWith('/workspace')) throw new ApiError(404, 'Not a project')
    return {status: 'pending'}
  }
  await acceptShareInvite(apiFetch, await getShareInvite(apiFetch, 'a/b?c'))
  expect(asked).toEqual([
    '/workspace-sharing/invites/a%2Fb%3Fc',
    '/note-sharing/invites/a%2Fb%3Fc',
    '/note-sharing/invites/a%2Fb%3Fc/accept',
  ])
  expect(inviteRoute('/invites/a/b?c', 'a/b?c')).toBe('/invites/a%2Fb%3Fc')
  expect(inviteRoute('', 'a')).toBe('/invite/a')
})
