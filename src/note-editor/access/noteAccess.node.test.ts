import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import type {AppStateValue} from '@/platform/types'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {normalizeShareAccess, type ShareRole} from '../sharing/shareAccess'
import {createNoteAccessPoller, type OpenNoteFacts} from './noteAccessPoller'
import {canEditNoteAccessSession, getNoteAccessMode, getNoteAccessRole} from './noteAccessSession'

const members = (...roles: [string, ShareRole][]) => ({
  collaborators: roles.map(([userId, role]) => ({userId, role})),
})

/** Ben has a note open that may be Anna's; the test answers for the service. */
function openNote(facts: Partial<OpenNoteFacts> = {}) {
  const clock = createVirtualClock()
  let tellState: ((state: AppStateValue) => void) | undefined
  let state: AppStateValue = 'active'
  const asked: {path: string; signal: AbortSignal; answer: (reply: unknown) => Promise<void>}[] = []
  const apiFetch: ApiFetch = (path, options) =>
    new Promise((resolve, reject) => {
      const answer = (reply: unknown) => {
        if (reply instanceof Error) reject(reply)
        else resolve(reply)
        return flushPromises()
      }
      asked.push({path, signal: options!.signal!, answer})
    })
  const first: OpenNoteFacts = {
    noteId: 'note/1',
    userId: 'ben',
    visible: true,
    draft: false,
    knownShared: false,
    isOwner: false,
    apiFetch,
    renewToken: async () => {},
    ...facts,
  }
  const appState = {
    get: () => state,
    subscribe(listener: typeof tellState) {
      tellState = listener
      return () => void (tellState = undefined)
    },
  }
  const checks = createNoteAccessPoller(first, {clock, appState})
  checks.setNote(first)
  return {
    checks,
    clock,
    asked,
    last: () => asked.at(-1)!,
    follow: (change: Partial<OpenNoteFacts>) => checks.setNote({...first, ...change}),
    moveTo(next: AppStateValue) {
      state = next
      tellState?.(next)
    },
    /** Role, mode and status, with a star where Ben may write. */
    said() {
      const session = checks.get()
      const star = canEditNoteAccessSession(session) ? '*' : ''
      return `${getNoteAccessRole(session)} ${getNoteAccessMode(session)} ${session.status}${star}`
    },
  }
}

test.each([
  ['an editor', members(['anna', 'owner'], ['ben', 'editor']), 'editor shared ready*'],
  ['a viewer', members(['anna', 'owner'], ['ben', 'viewer']), 'viewer shared ready'],
  ['not among the members', members(['anna', 'owner']), 'null checking revoked'],
  ['told by the role alone', {...members(), role: 'admin'}, 'admin shared ready*'],
  ['in a list that can’t be read', {role: 'editor'}, 'null checking error'],
  ['refused', new ApiError(403, ''), 'null checking revoked'],
  ['offline', new TypeError('Network request failed'), 'null checking error'],
])('a guest who is %s', async (_situation, reply, expected) => {
  const note = openNote()
  expect(note.last().path).toBe('/note-sharing/access/note%2F1')
  await note.last().answer(reply)
  expect(note.said()).toBe(expected)
})

test('a token that has run out is renewed without stopping who writes; a session that has ended stops him', async () => {
  const note = openNote()
  await note.last().answer(members(['ben', 'editor']))
  await note.clock.advance(30_000)
  await note.last().answer(new ApiError(401, ''))
  expect(note.asked).toHaveLength(3)
  expect(note.said()).toBe('editor shared ready*')
  await note.last().answer(new ApiError(401, ''))
  expect(note.asked).toHaveLength(3)
  expect(note.said()).toBe('editor shared error')
})

test('the owner of a shared note keeps writing whatever the answer', async () => {
  const note = openNote({isOwner: true, knownShared: true})
  await note.last().answer(new ApiError(404, ''))
  expect(note.said()).toBe('owner shared error*')
})

test.each([
  ['a draft', {draft: true}],
  ['a note of one’s own that nobody shares', {isOwner: true}],
  ['a note that isn’t on the screen', {visible: false}],
])('%s is never asked about', async (_situation, facts) => {
  const note = openNote(facts)
  await note.clock.advance(90_000)
  expect(note.asked).toHaveLength(0)
})

test('it is asked every half minute while the app is in front, and at once on the return', async () => {
  const note = openNote()
  await note.last().answer(members(['ben', 'editor']))
  await note.clock.advance(30_000)
  expect(note.asked).toHaveLength(2)
  expect(note.said()).toBe('editor shared ready*')
  note.moveTo('background')
  await note.clock.advance(60_000)
  expect(note.asked).toHaveLength(2)
  note.moveTo('active')
  expect(note.asked).toHaveLength(3)
  note.checks.stop()
  await note.clock.advance(60_000)
  expect(note.asked).toHaveLength(3)
})

test('no answer within twelve seconds is a failure, and what comes later counts no more', async () => {
  const note = openNote()
  await note.clock.advance(12_000)
  expect(note.said()).toBe('null checking error')
  expect(note.last().signal.aborted).toBe(true)
  await note.last().answer(members(['ben', 'editor']))
  expect(note.said()).toBe('null checking error')
})

test('an answer about another note, or older than what the sharing sheet has read, is dropped', async () => {
  const note = openNote()
  const [first] = note.asked
  note.follow({noteId: 'note/2'})
  await first!.answer(members(['ben', 'editor']))
  expect(note.said()).toBe('null checking pending')

  const second = note.last()
  note.checks.accept(normalizeShareAccess(members(['ben', 'viewer'])))
  await second.answer(members(['ben', 'editor']))
  expect(note.said()).toBe('viewer shared ready')
  note.checks.reject(new ApiError(404, ''))
  expect(note.said()).toBe('viewer shared revoked')
})

test('a note of one’s own that turns out to be shared is followed from then on', async () => {
  const note = openNote({isOwner: true})
  note.checks.accept(normalizeShareAccess(members(['ben', 'owner'], ['eva', 'editor'])))
  expect(note.said()).toBe('owner shared ready*')
  expect(note.asked).toHaveLength(1)
  note.follow({isOwner: true, knownShared: false})
  expect(note.said()).toBe('owner shared ready*')
})
