import fc from 'fast-check'
import {createTestService, type TestDevice} from '../../../service/testing'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import type {Note, NoteContent, NoteNode} from '@/data/types'
import {browserTabs} from '@/platform/browserTabs'
import type {SynchronousStore, KeyValueStore} from '@/platform/types'
import type {NoteCollaborationStatus} from '../kit/messages'
import {sendUnsentEdits} from '../kit/sendUnsentEdits'
import {createUnsentEditsStore} from '../kit/unsentEdits'
import {readText} from './documentText'
import {type CollaborationSocketEvents, createSharedNote} from './sharedNote'
import {getSharedContent, mergeNoteIntoDocument} from './sharedDocument'

const paragraph = (text: string): NoteNode => ({
  type: 'paragraph',
  content: text ? [{type: 'text', text}] : [],
})
const document = (...lines: string[]): NoteContent => ({
  type: 'doc',
  content: lines.map(paragraph),
})

const pages = new Set<{leave: () => void}>()

afterEach(() => {
  for (const page of pages) page.leave()
  pages.clear()
})

/** Creates a note that Anna can share, and functions to open it on several devices. */
function startNote(...lines: string[]) {
  const clock = createVirtualClock()
  const anna = createTestService({now: () => clock.now()})
  anna.request('PUT', '/notes/n1', {
    title: 'План',
    text: lines.join('\n'),
    content: document(...lines),
    updatedAt: null,
  })

  const invite = (email: string, role: 'editor' | 'viewer' = 'editor') => {
    const {inviteUrl} = anna.request<{inviteUrl: string}>(
      'POST',
      '/note-sharing/access/n1/invites',
      {role},
    )
    const guest = anna.signIn(email)
    guest.request('POST', `/note-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
    return guest
  }

  const open = (
    device: TestDevice,
    {start = document(...lines), unsent = null as string | null} = {},
  ) => {
    let connection: ReturnType<typeof anna.service.connect> | undefined
    let events: CollaborationSocketEvents
    const answers: object[] = []
    const seen = {
      status: 'idle' as NoteCollaborationStatus,
      kept: unsent,
      refusals: 0,
      titles: [] as string[],
    }
    const connect = () => {
      connection = anna.service.connect(device, (name, payload) => {
        if (name.startsWith('note:')) events.onEvent(name as never, payload as never)
      })
      events.onConnect()
    }
    const note = createSharedNote({
      noteId: 'n1',
      unsentEdits: unsent ? [unsent] : [],
      seed: {title: 'План', content: start},
      clock,
      openSocket(given) {
        events = given
        queueMicrotask(connect)
        return {
          async request(name, payload) {
            if (!connection) throw new Error('No connection')
            const answer = answers.pop()
            if (answer) return answer as never
            return connection.emit(name, payload) as never
          },
          setCredentials: () => {},
          close: () => connection?.disconnect(),
        }
      },
      isSmall: () => true,
      onReady: () => {},
      onStatus: status => void (seen.status = status),
      onTitle: title => seen.titles.push(title),
      onUnsent: update => void (seen.kept = update),
      onEditsRefused: () => void (seen.refusals += 1),
    })
    note.start()
    pages.add(note)
    return {
      ...note,
      seen,
      connect,
      /** Answers the next request in place of the service. */
      answerNext: (answer: object) => void answers.push(answer),
      lose() {
        connection?.disconnect()
        connection = undefined
        events.onDisconnect()
      },
      text: () => readText(getSharedContent(note.document)),
      /** Replaces the lines as the editor does: only what differs is changed. */
      write: (...next: string[]) =>
        mergeNoteIntoDocument(note.document, {title: note.title(), content: document(...next)}),
    }
  }

  return {
    anna,
    clock,
    invite,
    open,
    stored: () =>
      anna.request<{title: string; text: string; isCollaboration: boolean}>('GET', '/notes/n1'),
    later: async (ms = 2500) => {
      await clock.advance(ms)
      anna.service.tick()
      await flushPromises()
    },
  }
}

test('two users who first open a note at the same time get its text only once', async () => {
  const {anna, invite, open, later, stored} = startNote('Один', 'Два')
  const [first, second] = [open(anna), open(invite('ben@example.com'))]
  await later()
  expect([first.text(), second.text()]).toEqual(['Один\nДва', 'Один\nДва'])

  first.write('Один!', 'Два')
  second.write('Один', 'Два', 'Три')
  await later()
  expect([first.text(), second.text(), stored().text]).toEqual(
    Array.from({length: 3}, () => 'Один!\nДва\nТри'),
  )
})

test('a device with an outdated copy that opens the note first doesn’t replace newer text', async () => {
  const {invite, open, stored, later} = startNote('Палатка', 'Котелок')
  const ben = open(invite('ben@example.com'), {start: document('Палатка')})
  await later()
  expect([ben.text(), stored().text]).toEqual(['Палатка\nКотелок', 'Палатка\nКотелок'])
})

test('offline edits of two users are both kept', async () => {
  const {anna, invite, open, later, stored} = startNote('Начало')
  const [first, second] = [open(anna), open(invite('ben@example.com'))]
  await later()
  first.lose()
  first.write('Анна', 'Начало')
  expect(first.seen.kept).not.toBeNull()
  second.write('Начало', 'Бен')
  await later()
  expect(stored().text).toBe('Начало\nБен')
  first.connect()
  second.lose()
  await later()
  expect(stored().text).toBe('Анна\nНачало\nБен')
  second.connect()
  await later()
  expect([first.text(), second.text()]).toEqual(['Анна\nНачало\nБен', 'Анна\nНачало\nБен'])
  expect(first.seen.kept).toBeNull()
})

test('unsent edits of a page that was closed offline are sent by the next page', async () => {
  const {anna, invite, open, later, stored} = startNote('Начало')
  const [first, second] = [open(anna), open(invite('ben@example.com'))]
  await later()
  first.lose()
  first.write('Начало', 'Без сети')
  await later(400)
  const unsent = first.seen.kept
  second.write('Тем временем', 'Начало')
  await later()
  const next = open(anna, {unsent})
  expect(next.text()).toBe('Начало\nБез сети')
  await later()
  expect([next.text(), stored().text]).toEqual(
    Array.from({length: 2}, () => 'Тем временем\nНачало\nБез сети'),
  )
  expect(next.seen.kept).toBeNull()
})

test('unsent edits of a closed note are sent in the background, or saved as a copy if refused', async () => {
  const {anna, invite, open, later, stored} = startNote('Начало')
  const ben = invite('ben@example.com')
  const values = new Map<string, string>()
  const storage: KeyValueStore = {
    getItem: async key => values.get(key) ?? null,
    setItem: async (key, value) => void values.set(key, value),
    removeItem: async key => void values.delete(key),
  }
  const journal: SynchronousStore = {
    keys: () => [],
    getItem: () => null,
    setItem() {
      throw new Error('No room')
    },
    removeItem: () => {},
  }
  const edits = createUnsentEditsStore(storage, journal, browserTabs)
  const created: Partial<Note>[] = []
  const writeOffline = async (...lines: string[]) => {
    const page = open(ben)
    await later()
    page.lose()
    page.write(...lines)
    await later()
    const copy = {title: 'План', text: lines.join('\n'), content: document(...lines)}
    await edits.startPage('ben', 'n1').keep({update: page.seen.kept!, copy})
  }
  const send = () => {
    const connection = anna.service.connect(ben, () => {})
    const request = async (name: string, payload: unknown) =>
      connection.emit(name, payload) as never
    const createNoteFromCopy = async (copy: Partial<Note>) => {
      created.push(copy)
      return copy as Note
    }
    return sendUnsentEdits('ben', {edits, storage, createNoteFromCopy, request})
  }
  await writeOffline('Начало', 'Без сети')
  const close = edits.open('n1')
  await send()
  expect(Object.keys(await edits.readAll('ben'))).toEqual(['n1'])
  close()
  await send()
  await later()
  expect(stored().text).toBe('Начало\nБез сети')
  expect(await edits.readAll('ben')).toEqual({})

  await writeOffline('Начало', 'Без сети', 'Без прав')
  anna.request('PATCH', `/note-sharing/access/n1/collaborators/${ben.userId}`, {role: 'viewer'})
  await send()
  expect(stored().text).toBe('Начало\nБез сети')
  expect(await edits.readAll('ben')).toEqual({})
  expect(values.get(noteStorageKeys.copy('ben', 'n1'))).toContain('Без прав')

  anna.request('PATCH', `/note-sharing/access/n1/collaborators/${ben.userId}`, {role: 'editor'})
  await writeOffline('Начало', 'Без сети', 'Без доступа')
  anna.request('DELETE', `/note-sharing/access/n1/collaborators/${ben.userId}`)
  await send()
  expect(await edits.readAll('ben')).toEqual({})
  expect(created).toMatchObject([{title: 'План', text: expect.stringContaining('Без доступа')}])
})

test('an edit with an unclear answer is retried', async () => {
  const {anna, open, later, stored} = startNote('Начало')
  const page = open(anna)
  await later()
  page.answerNext({ok: false})
  page.write('Начало', 'В трудный час')
  await later()
  expect(stored().text).toBe('Начало')
  expect(page.seen.kept).not.toBeNull()
  await later(5000)
  expect(stored().text).toBe('Начало\nВ трудный час')
  expect(page.seen.kept).toBeNull()
})

test('edits made right before a page is closed are sent', async () => {
  const {anna, open, later, stored} = startNote('Начало')
  const page = open(anna)
  await later()
  page.write('Начало', 'Конец')
  page.leave()
  await later()
  expect(stored().text).toBe('Начало\nКонец')
})

test('refused edits are sent once the user may edit again', async () => {
  const {anna, invite, open, later, stored} = startNote('Начало')
  const ben = invite('ben@example.com')
  const page = open(ben)
  const allow = (role: string) =>
    anna.request('PATCH', `/note-sharing/access/n1/collaborators/${ben.userId}`, {role})
  await later()
  allow('viewer')
  page.write('Начало', 'Рано')
  await later()
  allow('editor')
  await later()
  page.write('Начало', 'Рано', 'В срок')
  await later()
  expect(stored().text).toBe('Начало\nРано\nВ срок')
})

test('refused edits of a user who lost edit permission are kept on the device', async () => {
  const {anna, invite, open, later, stored} = startNote('Начало')
  const ben = invite('ben@example.com')
  const page = open(ben)
  await later()
  anna.request('PATCH', `/note-sharing/access/n1/collaborators/${ben.userId}`, {role: 'viewer'})
  await later()
  expect(page.canEdit()).toBe(false)
  page.write('Начало', 'Лишнее')
  await later()
  expect(page.seen).toMatchObject({status: 'error', refusals: 1})
  expect(page.seen.kept).not.toBeNull()
  expect(stored().text).toBe('Начало')

  anna.request('DELETE', `/note-sharing/access/n1/collaborators/${ben.userId}`)
  expect(ben.call('GET', '/notes/n1').status).toBe(404)
})

test('a refused page reconnects once the user has access again', async () => {
  const {anna, invite, open, later, stored} = startNote('Начало')
  const ben = invite('ben@example.com')
  const page = open(ben)
  await later()
  anna.request('DELETE', `/note-sharing/access/n1/collaborators/${ben.userId}`)
  page.write('Начало', 'Мимо')
  await later()
  expect(page.seen.status).toBe('error')

  invite('ben@example.com')
  // The sheet sends the new permission to the editor page.
  page.setSession({accessToken: 't', fingerprint: 'f', canEdit: true})
  await later()
  page.write('Начало', 'Снова здесь')
  await later()
  expect(page.seen.status).toBe('connected')
  expect(stored().text).toBe('Начало\nСнова здесь')
})

test('a viewer can’t edit by socket or by HTTP, and a stranger can’t read', async () => {
  const {anna, invite, stored} = startNote('Начало')
  const viewer = invite('viewer@example.com', 'viewer')
  const stranger = anna.signIn('stranger@example.com')
  const ask = (device: TestDevice, name: string, update = '') =>
    anna.service.connect(device, () => {}).emit(name, {noteId: 'n1', update})
  expect(ask(viewer, 'note:join')).toMatchObject({canEdit: false})
  expect(ask(viewer, 'note:seed')).toEqual({error: 403})
  expect(ask(viewer, 'note:update')).toEqual({error: 403})
  expect(ask(stranger, 'note:join')).toEqual({error: 404})
  expect(viewer.call('PUT', '/notes/n1', {title: 'Чужое', updatedAt: null}).status).toBe(403)
  viewer.call('DELETE', '/notes/n1')
  expect(stored().title).toBe('План')
})

test('a note saved by HTTP is merged into the shared document at once', async () => {
  const {anna, invite, open, later, stored} = startNote('Один', 'Два')
  const page = open(invite('ben@example.com'))
  await later()
  page.write('Один', 'Два', 'Три')
  await later()
  // This edit is still in flight.
  page.write('Один', 'Два', 'Три', 'Четыре')
  anna.request('PUT', '/notes/n1', {
    title: 'Новый план',
    text: 'Один\nДва с половиной\nТри',
    content: document('Один', 'Два с половиной', 'Три'),
  })
  expect(page.text()).toBe('Один\nДва с половиной\nТри\nЧетыре')
  await later()
  expect(page.text()).toBe('Один\nДва с половиной\nТри\nЧетыре')
  expect(page.seen.titles.at(-1)).toBe('Новый план')
  expect(stored()).toMatchObject({title: 'Новый план', text: page.text(), isCollaboration: true})
})

test('the owner can pin a note while a guest types, and keeps what the guest has typed', async () => {
  const {anna, invite, open, later, stored} = startNote('Начало')
  const ben = open(invite('ben@example.com'))
  await later()
  ben.write('Начало', 'Раз')
  await later(150)
  const known = stored()
  ben.write('Начало', 'Раз', 'Два')
  await later(150)
  const body = {...known, pinned: true}
  expect(anna.call('PUT', '/notes/n1', body)).toMatchObject({status: 200, body: {pinned: true}})
  await later()
  expect(stored()).toMatchObject({text: 'Начало\nРаз\nДва', pinned: true})
  expect(ben.text()).toBe('Начало\nРаз\nДва')
})

test('two users who type a title at the same time first see their own, then the same one', async () => {
  const {anna, invite, open, later, stored} = startNote('Один')
  const pages = [open(anna), open(invite('ben@example.com'))]
  await later()
  for (const page of pages) page.seen.titles.length = 0
  for (const length of [1, 2, 3, 4]) {
    for (const [who, page] of pages.entries())
      page.meta.set('title', ['Сбор', 'Лето'][who]!.slice(0, length))
    await later(300)
    expect(pages.map(({seen}) => seen.titles)).toEqual([[], []])
  }
  await later()
  const {title} = stored()
  expect(['Сбор', 'Лето']).toContain(title)
  expect(pages.map(({seen}) => seen.titles)).toEqual([[title], [title]])
})

test('random disconnects and page reloads neither lose nor duplicate lines', async () => {
  type Step = readonly [
    who: 0 | 1,
    what: 'write' | 'lose' | 'connect' | 'end' | 'wait',
    place: number,
  ]
  const step = fc.tuple(
    fc.constantFrom(0 as const, 1 as const),
    fc.constantFrom('write', 'write', 'write', 'lose', 'connect', 'end', 'wait'),
    fc.nat(20),
  )
  await fc.assert(
    fc.asyncProperty(fc.array(step, {maxLength: 25}), async (steps: Step[]) => {
      const {anna, invite, open, later, stored} = startNote('Начало')
      const devices = [anna, invite('ben@example.com')]
      const notes = devices.map(device => open(device))
      await later()
      const written = ['Начало']
      for (const [who, what, place] of steps) {
        const note = notes[who]!
        if (what === 'write') {
          const lines = note.text().split('\n')
          const line = `Строка ${written.length}`
          written.push(line)
          note.write(...lines.toSpliced(place % (lines.length + 1), 0, line))
        } else if (what === 'end') {
          note.saveUnsentEdits()
          const unsent = note.seen.kept
          note.lose()
          notes[who] = open(devices[who]!, {unsent})
          // The note is read-only until the editor page has joined.
          if (!unsent) await later(100)
        } else if (what === 'wait') await later(place * 200)
        else note[what]()
      }
      for (const note of notes) note.connect()
      await later()
      await later()
      const lines = notes[0]!.text().split('\n')
      expect(lines.toSorted()).toEqual(written.toSorted())
      expect([notes[1]!.text(), stored().text]).toEqual([lines.join('\n'), lines.join('\n')])
      expect(notes.map(({seen}) => seen.kept)).toEqual([null, null])
    }),
    {numRuns: 60},
  )
})
