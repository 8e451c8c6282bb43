/*
 * Tests the sharing logic together with a test service instead of mocked functions. `openSharing`
 * creates a note as Anna, opens the sharing object on it and signs in Ben as a second user; the
 * tests then run actions and compare the state, the recorded callbacks and what Ben can reach.
 * Lost replies and refusals are produced with `control.intercept`. The two tables at the end check
 * the permission rule and the email check on their own.
 */
import {flushPromises} from '../../../testing/virtualClock'
import {createTestService, type TestDevice} from '../../../service/testing'
import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {createAccessSharing, canManageSharing} from './accessSharing'
import {sharingCopy} from './copy'
import {acceptShareInvite, getShareInvite} from './inviteLink'
import {normalizeShareAccess} from './shareAccess'
import {createShareApi, isEmail} from './shareApi'

/**
 * Adapts a test device to the fetch function that the API code expects. Statuses from 400 become
 * an `ApiError`, because the sharing logic recognizes a refusal by that class and its status 403.
 */
const fetchAs =
  ({call}: Pick<TestDevice, 'call'>): ApiFetch =>
  async (path, {method = 'GET', body, headers} = {}) => {
    // `Headers` accepts every form in which headers can be given, including none, and lowercases
    // their names.
    const given = Object.fromEntries(new Headers(headers))
    const reply = call(method, path, body && JSON.parse(body as string), given)
    if (reply.status >= 400) throw new ApiError(reply.status, 'refused', reply.body)
    return reply.body
  }

/** Opens the sharing sheet of Anna's note. */
async function openSharing() {
  const anna = createTestService()
  anna.request('PUT', '/notes/n', {title: 'Boat', text: 'Sails', updatedAt: null})
  const callbacks: string[] = []
  // Equal IDs make Anna the owner even before the service has answered. The callbacks record their
  // order, so a test can tell a plain load from a change.
  const owner = {
    userId: anna.userId,
    ownerId: anna.userId,
    onAccessLoaded: () => void callbacks.push('loaded'),
    onAccessChanged: () => void callbacks.push('changed'),
    onAccessFailed: () => void callbacks.push('failed'),
  }
  const api = createShareApi(fetchAs(anna), 'note', 'n')
  const sharing = createAccessSharing(
    api,
    () => owner,
    async url => `shared ${url}`,
  )
  sharing.open()
  // `open` starts loading without returning a promise, so the access list is only there after
  // this. From here on, `callbacks` already contains one "loaded".
  await flushPromises()
  return {
    ...anna,
    sharing,
    callbacks,
    ben: anna.signIn('ben@example.com'),
    /** Returns each member's email and role. */
    members: () => sharing.get().access?.members.map(({email, role}) => `${email} ${role}`),
  }
}

test('a user joins by link, becomes a viewer and is removed', async () => {
  const anna = await openSharing()
  const {sharing, members} = anna
  // No email was typed, so this creates a link for the default role, editor.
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

  // Opening again clears the last invitation and its notice, and loads the list that now includes
  // Ben.
  sharing.open()
  await flushPromises()
  expect(sharing.get()).toMatchObject({invite: null, notice: null})
  // A function, because each change replaces the access list and an object read earlier would be
  // outdated. Anna, the owner, comes first, so Ben has index 1.
  const ben = () => sharing.get().access!.members[1]!
  await sharing.switchRole(ben())
  expect(members()).toEqual(['anna@example.com owner', 'ben@example.com viewer'])
  // The reply to the removal gets lost. The user must still see no error, and Ben must have lost
  // access.
  anna.control.intercept({method: 'DELETE', path: '/note-sharing/**', loses: 'reply'})
  await sharing.remove(ben())
  expect(sharing.get().error).toBeNull()
  expect(members()).toEqual(['anna@example.com owner'])
  expect(anna.ben.call('GET', '/notes/n').status).toBe(404)
  // The three changes are the invitation, the new role and the removal. Ben's acceptance and the
  // reopening only count as loads.
  expect(anna.callbacks.filter(word => word === 'changed')).toHaveLength(3)
})

test('a refresh shows a user who has accepted, and keeps the typed email', async () => {
  const {sharing, members, ben} = await openSharing()
  await sharing.invite()
  sharing.typeEmail('eva@')
  const token = new URL(sharing.get().invite!.inviteUrl!).pathname.split('/').at(-1)!
  await acceptShareInvite(fetchAs(ben), await getShareInvite(fetchAs(ben), token))
  // Not awaited yet, so that the next line can check that no spinner appears while the refresh is
  // running.
  const reading = sharing.refresh()
  expect(sharing.get().isLoading).toBe(false)
  await reading
  expect(members()).toEqual(['anna@example.com owner', 'ben@example.com editor'])
  // A refresh replaces only the access list, so the half-typed address and the notice survive.
  expect(sharing.get()).toMatchObject({email: 'eva@', notice: sharingCopy.linkCreated})
})

test('an invitation by email needs a valid address and can be revoked', async () => {
  const {sharing, control} = await openSharing()
  // The domain has no dot, so the address is rejected before a request is sent, and stays in the
  // field for correction.
  sharing.typeEmail('ben@example')
  await sharing.invite()
  expect(sharing.get()).toMatchObject({error: sharingCopy.checkEmail, email: 'ben@example'})
  sharing.setRole('viewer')
  // The surrounding spaces are trimmed for the request. The field is still cleared, because it is
  // compared with the text as typed.
  sharing.typeEmail(' ben@example.com ')
  await sharing.invite()
  expect(sharing.get()).toMatchObject({notice: sharingCopy.inviteSent, email: '', error: null})
  expect(control.mails({to: 'ben@example.com'}).at(-1)?.link).toBe(sharing.get().invite?.inviteUrl)
  const pending = sharing.get().access!.invites
  expect(pending).toMatchObject([{email: 'ben@example.com', role: 'viewer', status: 'pending'}])
  await sharing.revoke(pending[0]!)
  expect(sharing.get().access!.invites.filter(({status}) => status === 'pending')).toEqual([])
})

test('an invitation whose response was lost isn’t sent twice, and a revoked one can be sent again', async () => {
  const {sharing, control} = await openSharing()
  control.intercept({method: 'POST', path: '/note-sharing/**', loses: 'reply'})
  // The address is typed again in each round, so the second attempt is the same whether or not the
  // first one cleared the field. Both together must leave one pending invitation.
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

test('a refused change shows an error and reloads the access list', async () => {
  const {sharing, control, callbacks} = await openSharing()
  control.intercept({method: 'POST', path: '/note-sharing/**', status: 403})
  await sharing.invite()
  // After a refusal the list is reloaded without being awaited by `invite`. The second "loaded"
  // below comes from this reload; there is no "changed", because nothing was changed.
  await flushPromises()
  expect(sharing.get()).toMatchObject({error: sharingCopy.accessChanged, isLoading: false})
  expect(callbacks).toEqual(['loaded', 'loaded'])
})

test('responses that arrive after the sheet was closed are ignored', async () => {
  const {sharing, callbacks} = await openSharing()
  const before = sharing.get()
  // Not awaited, so that the sheet closes while the request is still running. Its result must
  // neither fill the form nor trigger a reload.
  const invited = sharing.invite()
  sharing.close()
  await invited
  expect(sharing.get()).toMatchObject({invite: null, notice: null, access: before.access})
  expect(callbacks).toEqual(['loaded'])
})

test.each([
  ['the service’s answer has priority', {canManageMembers: false}, {canManage: true}, false],
  ['the local record is used otherwise', {}, {canManage: true}, true],
  ['the owner in the record', {}, {ownerId: 'ben'}, true],
  ['an owner in the member list', {}, {userId: 'anna'}, true],
  ['anybody else', {}, {ownerId: 'anna'}, false],
])('who may manage: %s', (_situation, capabilities, owner, expected) => {
  // Anna is the owner in the list and Ben the user, unless a row overrides `userId`, as the fourth
  // does. In the first row the service's false wins over a local true; empty capabilities leave
  // the decision to the local record and the member list.
  const members = [{userId: 'anna', role: 'owner'}]
  const access = normalizeShareAccess({members, capabilities})
  expect(canManageSharing(access, {userId: 'ben', ...owner})).toBe(expected)
})

// An address needs a dot in its domain, no spaces and a single @. The address itself is the name
// of the test.
test.each([
  ['ben@example.com', true],
  ['ben@mail.example.com', true],
  ['ben@example', false],
  ['ben @example.com', false],
  ['ben@example.com@x', false],
])('%s', (text, expected) => {
  expect(isEmail(text)).toBe(expected)
})
