import {normalizeShareAccess, normalizeShareInvite} from './shareAccess'

const anna = {userId: 'anna', role: 'owner', name: 'Anna'}

describe('the reply about who has access', () => {
  test.each([
    ['no reply at all', undefined],
    ['a text', 'denied'],
    ['a list', [anna]],
  ])('%s knows nobody', (_situation, reply) => {
    expect(normalizeShareAccess(reply)).toEqual({
      members: [],
      membersKnown: false,
      invites: [],
      invitesKnown: false,
      role: null,
      capabilities: {},
    })
  })

  test('the access beside the data counts more than the one in it', () => {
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
    ['one who has left', {collaborators: [{...anna, isActive: false}]}, [], true],
    ['one who was removed', {collaborators: [{...anna, removedAt: '2025-03-10'}]}, [], true],
    ['one without an id', {collaborators: [{role: 'editor'}, anna]}, ['anna owner'], false],
    [
      'one known by the account',
      {members: [{user: {id: 'ben'}, role: 'editor'}]},
      ['ben editor'],
      true,
    ],
    ['an unknown role', {members: [{userId: 'ben', role: 'commenter'}]}, ['ben viewer'], false],
    ['no list of collaborators', {collaborators: {}, members: [anna]}, ['anna owner'], true],
    [
      'one told twice',
      {members: [anna, {userId: 'ben', role: 'viewer'}, {...anna, role: 'admin'}]},
      ['anna admin', 'ben viewer'],
      true,
    ],
  ])('%s', (_situation, reply, members, membersKnown) => {
    const access = normalizeShareAccess(reply)
    expect(access.members.map(({userId, role}) => `${userId} ${role}`)).toEqual(members)
    expect(access.membersKnown).toBe(membersKnown)
  })

  test('somebody without a name is called by the e-mail, else by the word for a member', () => {
    const members = [
      {userId: 'ben', role: 'editor', user: {email: 'ben@example.com'}},
      {userId: 'eva', role: 'editor'},
    ]
    const names = normalizeShareAccess({members}, 'Участник').members.map(({name}) => name)
    expect(names).toEqual(['ben@example.com', 'Участник'])
  })

  test('only rights that are told with yes or no are taken', () => {
    const capabilities = {canManageMembers: true, canEditNotes: 'true', canFly: true}
    expect(normalizeShareAccess({capabilities}).capabilities).toEqual({canManageMembers: true})
  })
})

test.each([
  [
    'a bare one',
    {id: 'i', role: 'editor', inviteUrl: 'https://a'},
    {role: 'editor', inviteUrl: 'https://a'},
  ],
  [
    'one with its link beside it',
    {invite: {id: 'i'}, inviteUrl: 'https://b'},
    {inviteUrl: 'https://b'},
  ],
  ['one beside an empty one', {invite: {}, id: 'i'}, {id: 'i', status: 'pending'}],
])('an invitation: %s', (_situation, reply, expected) => {
  expect(normalizeShareInvite(reply)).toMatchObject(expected)
})

test('an invitation without an id is none', () => {
  expect(normalizeShareInvite({email: 'ben@example.com'})).toBeNull()
})
