import {createSeededRandom, createStoreWorld} from '../../../testing/dataStore'
import {openNote as openOnDevice} from '../../../testing/openNote'
import {ApiError} from '@/auth/api/errors'
import {findRecord} from '@/data/context'
import {textToContent} from '@/data/model/noteContent'
import type {Note, NoteContent} from '@/data/types'
import {createDraftNote} from '../draftNote'
import type {EditorHandle} from '../kit/types'
import {
  AUTOSAVE_MS,
  createNoteAutosaver,
  type NoteChange,
  type NoteAutosaverOptions,
} from './noteAutosaver'

const textOf = ({content}: NoteContent) =>
  content.map(node => node.content?.map(({text}) => text).join('') ?? '').join('\n')

/** Creates a stub of the editor page. It reports its content only when `report` is called. */
function createPage() {
  let content: NoteContent
  let write = (next: NoteContent) => next
  const beforeReplace: (() => void)[] = []
  const afterReplace: (() => void)[] = []
  const editor = {
    hasUnreadChanges: () => false,
    readNote: async () => ({content, text: textOf(content)}),
    async replaceContentIfUnchanged(known: NoteContent, next: NoteContent) {
      beforeReplace.splice(0).forEach(type => type())
      if (known !== content) return null
      content = write(next)
      const shown = {content, text: textOf(content)}
      afterReplace.splice(0).forEach(type => type())
      return shown
    },
  } as unknown as EditorHandle
  return {
    editor,
    /** Callbacks that run right before and right after the editor page's content is replaced by a remote version. */
    beforeReplace,
    afterReplace,
    writeAs: (next: typeof write) => void (write = next),
    get text() {
      return textOf(content)
    },
    load: (note: NoteContent) => void (content = note),
    type: (text: string) => void (content = textToContent(text)),
    report: (): [NoteContent, string] => [content, textOf(content)],
  }
}

async function openNote(fields: Partial<Note> = {}, override: Partial<NoteAutosaverOptions> = {}) {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = await device.data.createNote({title: 'Boat', text: 'Two sails', ...fields})
  await world.clock.advance(15_000)
  world.control.forgetRequests()
  const getStored = () => findRecord(device.data, 'note', id)
  let persisted: NoteChange | null = null
  const updates: Note[] = []
  const page = createPage()
  const autosaver = createNoteAutosaver(getStored()!, {
    clock: world.clock,
    editor: page.editor,
    canEdit: () => true,
    isShared: () => false,
    getStored,
    updateNote: change => device.data.updateNote(change),
    onNoteUpdated: note => void updates.push(note),
    onForbidden: () => {},
    persistUnsaved: unsaved => void (persisted = unsaved),
    ...override,
  })
  page.load(autosaver.get().content)
  device.store.subscribe(() => autosaver.checkForRemoteChange())
  return {
    world,
    device,
    id,
    autosaver,
    page,
    getStored,
    updates,
    persisted: () => persisted,
    sent: () => world.control.requests({method: 'PUT'}).length,
    inCloud: () => world.request<Note>('GET', `/notes/${id}`),
  }
}

test('the last edits are persisted at once, in case the app is terminated before they are saved', async () => {
  const {autosaver, page, persisted} = await openNote({}, {updateNote: () => new Promise(() => {})})
  autosaver.handlePageReport(...page.report())
  page.type('Two sails and an anchor')
  const [content, text] = page.report()
  autosaver.applyPageContent({content, text})
  void autosaver.flush()
  expect(persisted()).toMatchObject({title: 'Boat', text: 'Two sails and an anchor'})
})

test('opening a note saves nothing, even if the page normalizes its document', async () => {
  const {world, autosaver, page, sent} = await openNote()
  page.type('Two  sails')
  autosaver.handlePageReport(...page.report())
  await world.clock.advance(5000)
  expect(sent()).toBe(0)
})

test('typing is persisted on the device at once and saved after a pause', async () => {
  const {world, autosaver, page, persisted, inCloud, sent} = await openNote()
  autosaver.handlePageReport(...page.report())
  for (const text of ['T', 'Th', 'Three sails']) {
    page.type(text)
    autosaver.handlePageReport(...page.report())
    await world.clock.advance(AUTOSAVE_MS - 1)
  }
  expect(sent()).toBe(0)
  expect(persisted()).toMatchObject({text: 'Three sails'})
  await world.clock.advance(1)
  expect(inCloud()).toMatchObject({title: 'Boat', text: 'Three sails'})
  expect(persisted()).toBeNull()
  expect(sent()).toBe(1)
})

test('typing that was undone before the save is not persisted', async () => {
  const {world, autosaver, page, persisted, sent} = await openNote()
  autosaver.handlePageReport(...page.report())
  page.type('Two sails and')
  autosaver.handlePageReport(...page.report())
  expect(persisted()).toMatchObject({text: 'Two sails and'})
  page.type('Two sails')
  autosaver.handlePageReport(...page.report())
  expect(persisted()).toBeNull()
  await world.clock.advance(AUTOSAVE_MS)
  expect(sent()).toBe(0)
})

test('a rename before the page has loaded is saved and keeps the text', async () => {
  const {world, autosaver, inCloud} = await openNote()
  autosaver.rename('Ship')
  // The editor page starts with an empty document.
  autosaver.handlePageReport(textToContent(''), '')
  await world.clock.advance(AUTOSAVE_MS)
  expect(inCloud()).toMatchObject({title: 'Ship', text: 'Two sails'})
})

test("a remote change is shown and doesn't count as typing", async () => {
  const {world, autosaver, page, id, getStored, sent} = await openNote()
  autosaver.handlePageReport(...page.report())
  const tablet = world.addDevice(undefined, 2)
  await tablet.start()
  await tablet.data.updateNote({id, title: 'Yacht', text: 'Three sails'})
  await world.clock.advance(15_000)
  expect(autosaver.get().title).toBe('Yacht')
  expect(page.text).toBe('Three sails')

  autosaver.handlePageReport(...page.report())
  world.control.forgetRequests()
  await world.clock.advance(5000)
  expect(sent()).toBe(0)
  // Further typing is based on the remote version.
  page.type('Four sails')
  autosaver.handlePageReport(...page.report())
  await world.clock.advance(15_000)
  expect(getStored()).toMatchObject({title: 'Yacht', text: 'Four sails'})
  expect(getStored()?.sync?.status ?? 'synced').toBe('synced')
})

test('remote changes are still applied if the page normalizes documents', async () => {
  const {world, autosaver, page, sent, id} = await openNote()
  autosaver.handlePageReport(...page.report())
  page.writeAs(({content, ...rest}) => ({
    ...rest,
    content: content.map(node => ({...node, attrs: {align: null}})),
  }))
  for (const text of ['Three sails', 'Four sails']) {
    world.request('PUT', `/notes/${id}`, {title: 'Boat', text, content: textToContent(text)})
    world.control.forgetRequests()
    await world.clock.advance(5000)
    expect(page.text).toBe(text)
    autosaver.handlePageReport(...page.report())
    await world.clock.advance(5000)
    expect(sent()).toBe(0)
  }
})

test.each([
  ['before', 'beforeReplace', 'Two sails!', 'Three sails'],
  ['after', 'afterReplace', 'Three sails!', 'Three sails!'],
] as const)(
  'a letter typed right %s a remote change is applied is not lost',
  async (_when, moment, typed, inCloudThen) => {
    const {world, autosaver, page, id, inCloud} = await openNote()
    autosaver.handlePageReport(...page.report())
    page[moment].push(() => page.type(typed))
    world.request('PUT', `/notes/${id}`, {
      title: 'Boat',
      text: 'Three sails',
      content: textToContent('Three sails'),
    })
    await world.clock.advance(5000)
    // The editor page reports its content a moment later.
    autosaver.handlePageReport(...page.report())
    await world.clock.advance(15_000)
    expect([page.text, inCloud().text]).toEqual([typed, inCloudThen])
  },
)

test('a remote change and unsaved typing give a conflict instead of replacing each other', async () => {
  const {world, autosaver, page, id, getStored, inCloud} = await openNote()
  autosaver.handlePageReport(...page.report())
  const tablet = world.addDevice(undefined, 2)
  await tablet.start()
  await tablet.data.updateNote({id, text: 'From the tablet'})
  // Typed at the same time and not reported yet.
  page.type('From the phone')
  await world.clock.advance(20_000)
  expect(page.text).toBe('From the phone')
  expect(inCloud().text).toBe('From the tablet')
  expect(getStored()).toMatchObject({text: 'From the phone', sync: {status: 'conflict'}})
})

test('typing while saves are in flight causes no conflict', async () => {
  const {world, autosaver, page, inCloud, getStored} = await openNote()
  autosaver.handlePageReport(...page.report())
  for (let word = 1; word <= 12; word += 1) {
    page.type('word '.repeat(word))
    autosaver.handlePageReport(...page.report())
    await world.clock.advance(word % 3 === 0 ? 950 : 400)
  }
  await world.clock.advance(15_000)
  expect(inCloud().text).toBe('word '.repeat(12))
  expect(getStored()?.sync?.status ?? 'synced').toBe('synced')
})

/** Edits a note on two devices: they add, delete and restore lines and rename the note in random order. */
async function editOnTwoDevices(seed: number) {
  const world = createStoreWorld()
  const random = createSeededRandom(seed)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const devices = [world.addDevice(), world.addDevice(undefined, 2)]
  for (const device of devices) await device.start()
  const written = new Set(['a', 'b', 'c'])
  const {id} = await devices[0]!.data.createNote({title: 'T0', text: [...written].join('\n')})
  await world.clock.advance(5000)
  const notes = devices.map(({store}) => openOnDevice({noteId: id, store, clock: world.clock}))
  const readLines = (text: string) => text.split('\n').filter(Boolean)
  const stored = () => world.request<Note>('GET', `/notes/${id}`)

  /** Deleted lines that the service has deleted as well. */
  const deletedLines = new Set<string>()
  const known = new Set<string>()
  let hasConflict = false
  function check() {
    hasConflict ||= devices.some(({outbox}) => outbox.some(({conflict}) => conflict))
    const lines = readLines(stored().text)
    expect(lines.filter(line => deletedLines.has(line))).toEqual([])
    for (const line of known)
      if (!written.has(line) && !lines.includes(line)) deletedLines.add(line)
    for (const line of lines) known.add(line)
  }
  let title = 'T0'
  let note = notes[0]!
  let lastDeleted: string | undefined
  for (let step = 1; step <= 12; step += 1) {
    if (random() < 0.35) {
      await world.clock.advance(pick([1000, 2000, 3000, 5000]))
      check()
      note = notes[1 - notes.indexOf(note)]!
      lastDeleted = undefined
    }
    const lines = readLines(note.getText())
    const what = pick(['add', 'add', 'delete', 'delete', 'undo', 'rename'])
    if (what === 'rename') note.rename((title = `T${step}`))
    else if (what === 'delete' && lines.length > 0) {
      lastDeleted = pick(lines)
      written.delete(lastDeleted)
      note.type(lines.filter(line => line !== lastDeleted).join('\n'))
    } else {
      const line = (what === 'undo' && lastDeleted) || `line ${step}`
      lastDeleted = undefined
      written.add(line)
      for (const lineSet of [deletedLines, known]) lineSet.delete(line)
      note.type(lines.toSpliced(Math.floor(random() * (lines.length + 1)), 0, line).join('\n'))
    }
    await world.clock.advance(pick([50, 300, 900, 1300, 2000]))
    check()
  }
  await world.clock.advance(20_000)
  check()
  if (hasConflict) return false
  const shown = [
    ...notes.map(open => [open.getTitle(), open.getText()]),
    [stored().title, stored().text],
  ]
  const expected = [title, [...written].toSorted()]
  expect(shown.map(([name, text]) => [name, readLines(text!).toSorted()])).toEqual([
    expected,
    expected,
    expected,
  ])
  return true
}

test('lines that one device deletes stay deleted while the other device edits', async () => {
  const seeds = Array.from({length: 100}, (_, index) => index + 1)
  const settled = await Promise.all(seeds.map(editOnTwoDevices))
  // The other runs end in a conflict, which the user resolves.
  expect(settled.filter(Boolean).length).toBeGreaterThan(60)
})

test('typing doesn’t revert a pin set elsewhere', async () => {
  const {world, autosaver, page, id, device, inCloud} = await openNote()
  autosaver.handlePageReport(...page.report())
  await device.data.updateNote({id, pinned: true})
  page.type('More')
  autosaver.handlePageReport(...page.report())
  await world.clock.advance(15_000)
  expect(inCloud()).toMatchObject({pinned: true, text: 'More'})
})

test('changing the text or title counts as a local edit, pinning does not', async () => {
  const {world, autosaver, page} = await openNote()
  autosaver.handlePageReport(...page.report())
  autosaver.togglePinned()
  expect(autosaver.isChanged(autosaver.get())).toBe(false)
  await world.clock.advance(AUTOSAVE_MS)
  expect(autosaver.isChanged(autosaver.get())).toBe(false)
  autosaver.rename('Ship')
  await world.clock.advance(AUTOSAVE_MS)
  expect(autosaver.isChanged(autosaver.get())).toBe(true)
})

test('only the pin of a shared note is saved here', async () => {
  const changes: unknown[] = []
  const {world, autosaver, page, getStored} = await openNote(
    {},
    {
      isShared: () => true,
      updateNote: async change => {
        changes.push(change)
        return {...getStored()!, ...change}
      },
    },
  )
  autosaver.handlePageReport(...page.report())
  page.type('Typed together')
  autosaver.handlePageReport(...page.report())
  autosaver.rename('Together')
  await world.clock.advance(5000)
  expect(changes).toEqual([])
  autosaver.togglePinned()
  await world.clock.advance(AUTOSAVE_MS)
  expect(changes).toEqual([{id: autosaver.noteId, pinned: true}])
})

test('a refused save shows an error, rechecks permissions and is retried with backoff', async () => {
  let refusals = 0
  let asked = 0
  const {world, autosaver, page, updates} = await openNote(
    {},
    {
      updateNote: async () => {
        refusals += 1
        throw new ApiError(403, 'No')
      },
      onForbidden: () => void (asked += 1),
    },
  )
  const warn = jest.spyOn(console, 'warn').mockImplementation(() => {})
  autosaver.handlePageReport(...page.report())
  page.type('Three sails')
  autosaver.handlePageReport(...page.report())
  await world.clock.advance(AUTOSAVE_MS)
  expect(autosaver.get().saveStatus).toBe('error')
  expect(updates.at(-1)).toMatchObject({text: 'Three sails'})
  await world.clock.advance(60_000)
  expect(refusals).toBeGreaterThan(3)
  expect(refusals).toBeLessThan(9)
  expect(asked).toBe(refusals)
  warn.mockRestore()
})

test('a draft is persisted on the device until it is created or discarded', async () => {
  const draft = createDraftNote()
  let persisted: NoteChange | null = null
  const never = (): never => {
    throw new Error('A draft is no note yet')
  }
  const clock = createStoreWorld().clock
  const page = createPage()
  const autosaver = createNoteAutosaver(draft, {
    clock,
    editor: page.editor,
    canEdit: () => true,
    isShared: () => false,
    getStored: () => undefined,
    updateNote: never,
    onNoteUpdated: never,
    onForbidden: never,
    persistUnsaved: unsaved => void (persisted = unsaved),
  })
  page.load(autosaver.get().content)
  autosaver.handlePageReport(...page.report())
  expect(persisted).toBeNull()
  page.type('An idea')
  autosaver.handlePageReport(...page.report())
  expect(persisted).toMatchObject({text: 'An idea'})
  await clock.advance(5000)
  expect(autosaver.get().saveStatus).toBe('saved')
  autosaver.discard()
  expect(persisted).toBeNull()
})

test('pinning a note offline does not conflict with text from another device', async () => {
  const {world, device, autosaver, page, id, inCloud, getStored} = await openNote()
  autosaver.handlePageReport(...page.report())
  device.setOnline(false)
  autosaver.togglePinned()
  await world.clock.advance(5000)
  world.request('PUT', `/notes/${id}`, {
    ...inCloud(),
    text: 'Three sails',
    content: textToContent('Three sails'),
  })
  device.setOnline(true)
  await world.clock.advance(120_000)
  expect(inCloud()).toMatchObject({text: 'Three sails', pinned: true})
  expect(getStored()).toMatchObject({text: 'Three sails', pinned: true, sync: {status: 'synced'}})
  expect(page.text).toBe('Three sails')
})
