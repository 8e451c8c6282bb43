import {normalizeShareAccess, normalizeShareInvite} from './shareAccess'

const anna = {userId: 'anna', role: 'owner', name: 'Anna'}

describe('the reply with the access list', () => {
  test.each([
    ['no reply at all', undefined],
    ['a text', 'denied'],
    ['a list', [anna]],
  ])('%s gives an empty list', (_situation, reply) => {
    expect(normalizeShareAccess(reply)).toEqual({
      members: [],
      membersKnown: false,
      invites: [],
      invitesKnown: false,
      role: null,
      capabilities: {},
    })
  })

  test('"access" has priority over "data.access"', () => {
    const reply = {
      role: 'owner',
      data: {role: 'admin', access: {role: 'viewer', collaborators: [anna]}},
      access: {role: 'editor'},
    }
    expect(normalizeShareAccess(reply)).toMatchObject({
      role: 'editor',
      members: [{userId: 'anna'}],
    })
  })

  test.each([
    ['an empty list', {collaborators: []}, [], true],
    ['an inactive member', {collaborators: [{...anna, isActive: false}]}, [], true],
    ['a removed member', {collaborators: [{...anna, removedAt: '2025-03-10'}]}, [], true],
    ['a member without an ID', {collaborators: [{role: 'editor'}, anna]}, ['anna owner'], false],
    [
      'a member identified by a user object',
      {members: [{user: {id: 'ben'}, role: 'editor'}]},
      ['ben editor'],
      true,
    ],
    ['an unknown role', {members: [{userId: 'ben', role: 'commenter'}]}, ['ben viewer'], false],
    [
      '"collaborators" that isn’t a list',
      {collaborators: {}, members: [anna]},
      ['anna owner'],
      true,
    ],
    [
      'a duplicate member',
      {members: [anna, {userId: 'ben', role: 'viewer'}, {...anna, role: 'admin'}]},
      ['anna admin', 'ben viewer'],
      true,
    ],
  ])('%s', (_situation, reply, members, membersKnown) => {
    const access = normalizeShareAccess(reply)
    expect(access.members.map(({userId, role}) => `${userId} ${role}`)).toEqual(members)
    expect(access.membersKnown).toBe(membersKnown)
  })

  test('a member without a name is shown by email, or else by the fallback name', () => {
    const members = [
      {userId: 'ben', role: 'editor', user: {email: 'ben@example.com'}},
      {userId: 'eva', role: 'editor'},
    ]
    const names = normalizeShareAccess({members}, 'Участник').members.map(({name}) => name)
    expect(names).toEqual(['ben@example.com', 'Участник'])
  })

  test('only boolean capabilities are accepted', () => {
    const capabilities = {canManageMembers: true, canEditNotes: 'true', canFly: true}
    expect(normalizeShareAccess({capabilities}).capabilities).toEqual({canManageMembers: true})
  })
})

test.each([
  [
    'one that isn’t nested',
    {id: 'i', role: 'editor', inviteUrl: 'https://a'},
    {role: 'editor', inviteUrl: 'https://a'},
  ],
  [
    'one with its URL outside "invite"',
    {invite: {id: 'i'}, inviteUrl: 'https://b'},
    {inviteUrl: 'https://b'},
  ],
  ['one beside an empty "invite" object', {invite: {}, id: 'i'}, {id: 'i', status: 'pending'}],
])('an invitation: %s', (_situation, reply, expected) => {
  expect(normalizeShareInvite(reply)).toMatchObject(expected)
})

test('an invitation without an ID is invalid', () => {
  expect(normalizeShareInvite({email: 'ben@example.com'})).toBeNull()
})
