import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import type {AppStateValue} from '@/platform/types'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {normalizeShareAccess, type ShareRole} from '../sharing/shareAccess'
import {createNoteAccessPoller, type PolledNote} from './noteAccessPoller'
import {canEditNoteAccessSession, getNoteAccessMode, getNoteAccessRole} from './noteAccessSession'

const members = (...roles: [string, ShareRole][]) => ({
  collaborators: roles.map(([userId, role]) => ({userId, role})),
})

/** Creates the access poller for a note that Ben has open. The test answers its requests. */
function openNote(changes: Partial<PolledNote> = {}) {
  const clock = createVirtualClock()
  let notifyStateChange: ((state: AppStateValue) => void) | undefined
  let state: AppStateValue = 'active'
  const requests: {path: string; signal: AbortSignal; answer: (reply: unknown) => Promise<void>}[] =
    []
  const apiFetch: ApiFetch = (path, options) =>
    new Promise((resolve, reject) => {
      const answer = (reply: unknown) => {
        if (reply instanceof Error) reject(reply)
        else resolve(reply)
        return flushPromises()
      }
      requests.push({path, signal: options!.signal!, answer})
    })
  const first: PolledNote = {
    noteId: 'note/1',
    userId: 'ben',
    visible: true,
    draft: false,
    knownShared: false,
    isOwner: false,
    apiFetch,
    renewToken: async () => {},
    ...changes,
  }
  const appState = {
    get: () => state,
    subscribe(listener: typeof notifyStateChange) {
      notifyStateChange = listener
      return () => void (notifyStateChange = undefined)
    },
  }
  const poller = createNoteAccessPoller(first, {clock, appState})
  poller.setNote(first)
  return {
    poller,
    clock,
    requests,
    last: () => requests.at(-1)!,
    setNote: (change: Partial<PolledNote>) => poller.setNote({...first, ...change}),
    moveTo(next: AppStateValue) {
      state = next
      notifyStateChange?.(next)
    },
    /** Returns role, mode and status, with a star if Ben may edit. */
    getSummary() {
      const session = poller.get()
      const star = canEditNoteAccessSession(session) ? '*' : ''
      return `${getNoteAccessRole(session)} ${getNoteAccessMode(session)} ${session.status}${star}`
    },
  }
}

test.each([
  ['an editor', members(['anna', 'owner'], ['ben', 'editor']), 'editor shared ready*'],
  ['a viewer', members(['anna', 'owner'], ['ben', 'viewer']), 'viewer shared ready'],
  ['not among the members', members(['anna', 'owner']), 'null checking revoked'],
  ['identified only by a role', {...members(), role: 'admin'}, 'admin shared ready*'],
  ['in an unreadable member list', {role: 'editor'}, 'null checking error'],
  ['refused', new ApiError(403, ''), 'null checking revoked'],
  ['offline', new TypeError('Network request failed'), 'null checking error'],
])('a guest who is %s', async (_situation, reply, expected) => {
  const note = openNote()
  expect(note.last().path).toBe('/note-sharing/access/note%2F1')
  await note.last().answer(reply)
  expect(note.getSummary()).toBe(expected)
})

test('an expired token is renewed without interrupting editing, and an ended session makes the note read-only', async () => {
  const note = openNote()
  await note.last().answer(members(['ben', 'editor']))
  await note.clock.advance(30_000)
  await note.last().answer(new ApiError(401, ''))
  expect(note.requests).toHaveLength(3)
  expect(note.getSummary()).toBe('editor shared ready*')
  await note.last().answer(new ApiError(401, ''))
  expect(note.requests).toHaveLength(3)
  expect(note.getSummary()).toBe('editor shared error')
})

test('the owner of a shared note can edit it whatever the answer', async () => {
  const note = openNote({isOwner: true, knownShared: true})
  await note.last().answer(new ApiError(404, ''))
  expect(note.getSummary()).toBe('owner shared error*')
})

test.each([
  ['a draft', {draft: true}],
  ['an unshared note of one’s own', {isOwner: true}],
  ['a note that isn’t on the screen', {visible: false}],
])('access to %s is never requested', async (_situation, changes) => {
  const note = openNote(changes)
  await note.clock.advance(90_000)
  expect(note.requests).toHaveLength(0)
})

test('access is polled every 30 seconds in the foreground, and at once on return to it', async () => {
  const note = openNote()
  await note.last().answer(members(['ben', 'editor']))
  await note.clock.advance(30_000)
  expect(note.requests).toHaveLength(2)
  expect(note.getSummary()).toBe('editor shared ready*')
  note.moveTo('background')
  await note.clock.advance(60_000)
  expect(note.requests).toHaveLength(2)
  note.moveTo('active')
  expect(note.requests).toHaveLength(3)
  note.poller.stop()
  await note.clock.advance(60_000)
  expect(note.requests).toHaveLength(3)
})

test('a request without an answer fails after 12 seconds, and a late answer is ignored', async () => {
  const note = openNote()
  await note.clock.advance(12_000)
  expect(note.getSummary()).toBe('null checking error')
  expect(note.last().signal.aborted).toBe(true)
  await note.last().answer(members(['ben', 'editor']))
  expect(note.getSummary()).toBe('null checking error')
})

test('an answer for another note, or older than the sharing sheet’s, is ignored', async () => {
  const note = openNote()
  const [first] = note.requests
  note.setNote({noteId: 'note/2'})
  await first!.answer(members(['ben', 'editor']))
  expect(note.getSummary()).toBe('null checking pending')

  const second = note.last()
  note.poller.accept(normalizeShareAccess(members(['ben', 'viewer'])))
  await second.answer(members(['ben', 'editor']))
  expect(note.getSummary()).toBe('viewer shared ready')
  note.poller.reject(new ApiError(404, ''))
  expect(note.getSummary()).toBe('viewer shared revoked')
})

test('a note of one’s own is polled once it turns out to be shared', async () => {
  const note = openNote({isOwner: true})
  note.poller.accept(normalizeShareAccess(members(['ben', 'owner'], ['eva', 'editor'])))
  expect(note.getSummary()).toBe('owner shared ready*')
  expect(note.requests).toHaveLength(1)
  note.setNote({isOwner: true, knownShared: false})
  expect(note.getSummary()).toBe('owner shared ready*')
})
