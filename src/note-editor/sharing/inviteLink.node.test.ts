import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {acceptShareInvite, getShareInvite, getInviteRoute, normalizeShareInvite} from './inviteLink'

const NOW = Date.parse('2025-03-10T12:00:00Z')

test.each([
  [
    'nothing',
    null,
    {status: 'unknown', role: null, resource: {id: null, kind: 'note', title: null}},
  ],
  ['an unknown status', {status: 'sent'}, {status: 'unknown'}],
  ['an expired one', {status: 'pending', expiresAt: '2025-03-09'}, {status: 'expired'}],
  [
    'one that was accepted before it expired',
    {status: 'accepted', expiresAt: '2025-03-09'},
    {status: 'accepted'},
  ],
  ['a role that invitations can’t have', {role: 'owner'}, {role: null}],
  [
    'the innermost object has priority',
    {role: 'viewer', invite: {role: 'editor'}, data: {invite: {role: 'commenter'}}},
    {role: 'commenter'},
  ],
  [
    'an empty inner object is ignored',
    {invite: {role: 'editor'}, data: {invite: {}}},
    {role: 'editor'},
  ],
  [
    'blank IDs and titles are skipped',
    {resource: {id: ' ', title: ''}, note: {id: ' n ', name: 'Boat'}, resourceTitle: 'Other'},
    {resource: {id: 'n', kind: 'note', title: 'Boat'}},
  ],
])('an invitation: %s', (_situation, reply, expected) => {
  expect(normalizeShareInvite(reply, 'token', 'note', NOW)).toMatchObject(expected)
})

test('a token with special characters is encoded in URLs', async () => {
  const paths: string[] = []
  const apiFetch: ApiFetch = async path => {
    paths.push(path)
    if (path.startsWith('/workspace')) throw new ApiError(404, 'Not a project')
    return {status: 'pending'}
  }
  await acceptShareInvite(apiFetch, await getShareInvite(apiFetch, 'a/b?c'))
  expect(paths).toEqual([
    '/workspace-sharing/invites/a%2Fb%3Fc',
    '/note-sharing/invites/a%2Fb%3Fc',
    '/note-sharing/invites/a%2Fb%3Fc/accept',
  ])
  expect(getInviteRoute('/invites/a/b?c', 'a/b?c')).toBe('/invites/a%2Fb%3Fc')
  expect(getInviteRoute('', 'a')).toBe('/invite/a')
})
