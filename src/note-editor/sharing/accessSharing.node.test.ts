import {flushPromises} from '../../../testing/virtualClock'
import {createTestService, type TestDevice} from '../../../service/testing'
import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {createAccessSharing, canManageSharing} from './accessSharing'
import {sharingCopy} from './copy'
import {acceptShareInvite, getShareInvite} from './inviteLink'
import {normalizeShareAccess} from './shareAccess'
import {createShareApi, isEmail} from './shareApi'

const fetchAs =
  ({call}: Pick<TestDevice, 'call'>): ApiFetch =>
  async (path, {method = 'GET', body, headers} = {}) => {
    const given = Object.fromEntries(new Headers(headers))
    const reply = call(method, path, body && JSON.parse(body as string), given)
    if (reply.status >= 400) throw new ApiError(reply.status, 'refused', reply.body)
    return reply.body
  }

/** Anna has the sharing of her note open. */
async function openSharing() {
  const anna = createTestService()
  anna.request('PUT', '/notes/n', {title: 'Boat', text: 'Sails', updatedAt: null})
  const told: string[] = []
  const owner = {
    userId: anna.userId,
    ownerId: anna.userId,
    onAccessLoaded: () => void told.push('loaded'),
    onAccessChanged: () => void told.push('changed'),
    onAccessFailed: () => void told.push('failed'),
  }
  const api = createShareApi(fetchAs(anna), 'note', 'n')
  const sharing = createAccessSharing(
    api,
    () => owner,
    async url => `shared ${url}`,
  )
  sharing.open()
  await flushPromises()
  return {
    ...anna,
    sharing,
    told,
    ben: anna.signIn('ben@example.com'),
    /** Each member with the role. */
    members: () => sharing.get().access?.members.map(({email, role}) => `${email} ${role}`),
  }
}

test('somebody comes in by a link, becomes a reader, and is out again', async () => {
  const anna = await openSharing()
  const {sharing, members} = anna
  await sharing.invite()
  const {invite, notice} = sharing.get()
  expect(notice).toBe(sharingCopy.linkCreated)

  const token = new URL(invite!.inviteUrl!).pathname.split('/').at(-1)!
  const found = await getShareInvite(fetchAs(anna.ben), token)
  expect(found).toMatchObject({
    status: 'pending',
    role: 'editor',
    resource: {kind: 'note', id: 'n', title: 'Boat'},
  })
  await acceptShareInvite(fetchAs(anna.ben), found)

  sharing.open()
  await flushPromises()
  expect(sharing.get()).toMatchObject({invite: null, notice: null})
  const ben = () => sharing.get().access!.members[1]!
  await sharing.switchRole(ben())
  expect(members()).toEqual(['anna@example.com owner', 'ben@example.com viewer'])
  anna.control.intercept({method: 'DELETE', path: '/note-sharing/**', loses: 'reply'})
  await sharing.remove(ben())
  expect(sharing.get().error).toBeNull()
  expect(members()).toEqual(['anna@example.com owner'])
  expect(anna.ben.call('GET', '/notes/n').status).toBe(404)
  expect(anna.told.filter(word => word === 'changed')).toHaveLength(3)
})

test('a friend who accepts shows in the open sheet, and what is typed there stays', async () => {
  const {sharing, members, ben} = await openSharing()
  await sharing.invite()
  sharing.typeEmail('eva@')
  const token = new URL(sharing.get().invite!.inviteUrl!).pathname.split('/').at(-1)!
  await acceptShareInvite(fetchAs(ben), await getShareInvite(fetchAs(ben), token))
  const reading = sharing.refresh()
  expect(sharing.get().isLoading).toBe(false)
  await reading
  expect(members()).toEqual(['anna@example.com owner', 'ben@example.com editor'])
  expect(sharing.get()).toMatchObject({email: 'eva@', notice: sharingCopy.linkCreated})
})

test('an invitation by mail is sent to a sound address, and can be revoked', async () => {
  const {sharing, control} = await openSharing()
  sharing.typeEmail('ben@example')
  await sharing.invite()
  expect(sharing.get()).toMatchObject({error: sharingCopy.checkEmail, email: 'ben@example'})
  sharing.setRole('viewer')
  sharing.typeEmail(' ben@example.com ')
  await sharing.invite()
  expect(sharing.get()).toMatchObject({notice: sharingCopy.inviteSent, email: '', error: null})
  expect(control.mails({to: 'ben@example.com'}).at(-1)?.link).toBe(sharing.get().invite?.inviteUrl)
  const pending = sharing.get().access!.invites
  expect(pending).toMatchObject([{email: 'ben@example.com', role: 'viewer', status: 'pending'}])
  await sharing.revoke(pending[0]!)
  expect(sharing.get().access!.invites.filter(({status}) => status === 'pending')).toEqual([])
})

test('an invitation whose answer got lost is not sent twice, a revoked one is sent anew', async () => {
  const {sharing, control} = await openSharing()
  control.intercept({method: 'POST', path: '/note-sharing/**', loses: 'reply'})
  for (let tries = 0; tries < 2; tries += 1) {
    sharing.typeEmail('ben@example.com')
    await sharing.invite()
  }
  const pending = () => sharing.get().access!.invites.filter(({status}) => status === 'pending')
  expect(pending()).toHaveLength(1)
  await sharing.revoke(pending()[0]!)
  sharing.typeEmail('ben@example.com')
  await sharing.invite()
  expect(pending()).toHaveLength(1)
})

test('whoever may no longer change the access is told so while it is read again', async () => {
  const {sharing, control, told} = await openSharing()
  control.intercept({method: 'POST', path: '/note-sharing/**', status: 403})
  await sharing.invite()
  await flushPromises()
  expect(sharing.get()).toMatchObject({error: sharingCopy.accessChanged, isLoading: false})
  expect(told).toEqual(['loaded', 'loaded'])
})

test('what comes after the sheet was closed changes nothing', async () => {
  const {sharing, told} = await openSharing()
  const before = sharing.get()
  const invited = sharing.invite()
  sharing.close()
  await invited
  expect(sharing.get()).toMatchObject({invite: null, notice: null, access: before.access})
  expect(told).toEqual(['loaded'])
})

test.each([
  ['the service’s word counts first', {canManageMembers: false}, {canManage: true}, false],
  ['then what is known of the record', {}, {canManage: true}, true],
  ['an owner by the record', {}, {ownerId: 'ben'}, true],
  ['an owner by the list', {}, {userId: 'anna'}, true],
  ['anybody else', {}, {ownerId: 'anna'}, false],
])('who may manage: %s', (_situation, capabilities, owner, expected) => {
  const members = [{userId: 'anna', role: 'owner'}]
  const access = normalizeShareAccess({members, capabilities})
  expect(canManageSharing(access, {userId: 'ben', ...owner})).toBe(expected)
})

test.each([
  ['ben@example.com', true],
  ['ben@mail.example.com', true],
  ['ben@example', false],
  ['ben @example.com', false],
  ['ben@example.com@x', false],
])('%s', (text, expected) => {
  expect(isEmail(text)).toBe(expected)
})
