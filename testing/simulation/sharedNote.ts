/** Simulates notes that are open in the editor on both devices: a shared and a personal one. */
import type {Note, NoteContent} from '@/data/types'
import {toBase64} from '@/note-editor/page/base64'
import {
  getSharedContent,
  createSeedUpdate,
  mergeNoteIntoDocument,
} from '@/note-editor/page/sharedDocument'
import {
  type CollaborationSocketEvents,
  createSharedNote,
  type SharedNote,
} from '@/note-editor/page/sharedNote'
import {openNote} from '../openNote'
import {type Device, SHARED_NOTE, type World} from './device'
import type {ConsistencyChecker} from './consistencyChecker'
import {OPEN_NOTE, pickRandom, type Random} from './scene'

const noteId = SHARED_NOTE
const TITLE = 'Вместе'
const RETRY_MS = 3000
/** Maximum time until an edit is saved on the device. */
const MAX_SAVE_DELAY_MS = 2500

const paragraph = (text: string) => ({type: 'paragraph', content: [{type: 'text', text}]})
const START: NoteContent = {type: 'doc', content: [paragraph('Начало')]}

interface Line {
  text: string
  at: number
  device: Device
  mayBeLost?: boolean
}

export function createOpenNotesSimulation(world: World, checker: ConsistencyChecker) {
  world.request('PUT', `/notes/${noteId}`, {title: TITLE, content: START, updatedAt: null})
  world.request('PUT', `/notes/${OPEN_NOTE}`, {
    title: TITLE,
    text: 'Начало',
    content: START,
    updatedAt: null,
  })
  const update = toBase64(createSeedUpdate({title: TITLE, content: START}))
  const connection = world.service.connect(world, () => {})
  connection.emit('note:seed', {noteId, update})
  connection.disconnect()

  const lines: Line[] = []
  const pages = new Map<Device, {note: SharedNote; cut: () => void}>()
  /** Unsent edits saved by each device. */
  const savedEdits = new Map<Device, string | null>()

  function openSocket({network, clock}: Device, events: CollaborationSocketEvents) {
    let current: ReturnType<typeof network.faultyService.connect> | undefined
    let isClosed = false
    const retry = () => void clock.setTimeout(connect, RETRY_MS)
    function connect() {
      if (isClosed) return
      try {
        const forwardEvent = (name: string, payload: unknown) =>
          name.startsWith('note:') && events.onEvent(name as never, payload as never)
        current = network.faultyService.connect(world, forwardEvent, () => {
          if (!current) return
          current.disconnect()
          current = undefined
          events.onDisconnect()
          retry()
        })
        events.onConnect()
      } catch {
        retry()
      }
    }
    clock.setTimeout(connect, 0)
    return {
      request: async (name: string, payload: unknown) => {
        if (!current) throw new Error('No connection')
        return current.emit(name, payload) as never
      },
      setCredentials: () => {},
      close() {
        isClosed = true
        current?.disconnect()
        current = undefined
      },
    }
  }

  function open(device: Device) {
    const unsent = savedEdits.get(device)
    let socket: ReturnType<typeof openSocket>
    const note = createSharedNote({
      noteId,
      unsentEdits: unsent ? [unsent] : [],
      seed: {title: TITLE, content: START},
      clock: device.clock,
      openSocket: events => (socket = openSocket(device, events)),
      isSmall: () => true,
      onReady: () => {},
      onStatus: () => {},
      onTitle: () => {},
      onUnsent(edits) {
        if (pages.get(device)?.note === note) savedEdits.set(device, edits)
      },
      onEditsRefused: () =>
        checker.report(`R1: ${device.name} had edits of the shared note refused`),
    })
    pages.set(device, {note, cut: () => socket.close()})
    note.start()
    return note
  }

  /** The open editor of the personal note, by device. */
  const editors = new Map<Device, ReturnType<typeof openNote>>()
  function openPersonalNote(device: Device) {
    const editor = openNote({
      noteId: OPEN_NOTE,
      store: device.app.store,
      clock: device.clock,
      updateNote(change) {
        const {title, text} = device.find('note', OPEN_NOTE)!
        checker.recordChange(device.name, OPEN_NOTE, {
          ...(change.title !== title && {title: change.title}),
          ...(change.text !== text && {text: change.text}),
        })
        return device.data.updateNote(change)
      },
    })
    editors.set(device, editor)
    return editor
  }

  function writePersonalNote(device: Device, random: Random): string {
    // The conflict sheet covers the editor.
    if (!device.find('note', OPEN_NOTE) || device.core.get().conflict)
      return 'can’t edit the personal note'
    const editor = editors.get(device) ?? openPersonalNote(device)
    const isTitle = random() < 0.3
    const value = checker.newValue(isTitle ? 'note' : 'text')
    if (isTitle) editor.rename(value)
    else editor.type(value)
    return `types ${value} into the personal note`
  }

  return {
    write(device: Device, random: Random): string {
      if (random() < 0.5) return writePersonalNote(device, random)
      const note = pages.get(device)?.note ?? open(device)
      if (!note.canEdit()) return 'opens the shared note'
      const text = checker.newValue('line')
      const {content} = getSharedContent(note.document)
      const place = content.indexOf(pickRandom(content, random)!) + 1
      const next = content.toSpliced(place, 0, paragraph(text))
      mergeNoteIntoDocument(note.document, {title: TITLE, content: {type: 'doc', content: next}})
      lines.push({text, at: checker.now(), device})
      return `writes ${text} into the shared note`
    },
    /** Closes the pages, regularly or by killing the app. */
    end(device: Device, {isKilled = false} = {}) {
      editors.get(device)?.close()
      editors.delete(device)
      const page = pages.get(device)
      if (!page) return
      if (isKilled) page.cut()
      else page.note.leave()
      pages.delete(device)
      // The document's timers would keep the whole run in memory.
      page.note.document.destroy()
      for (const line of lines)
        if (isKilled && line.device === device && line.at > checker.now() - MAX_SAVE_DELAY_MS)
          line.mayBeLost = true
    },
    openAgain: (devices: readonly Device[]) => {
      for (const device of devices) if (!pages.has(device)) open(device)
    },
    check() {
      world.service.tick()
      const {text} = world.request<Note>('GET', `/notes/${noteId}`)
      const savedLines = text.split('\n')
      for (const {text: line, mayBeLost} of lines) {
        const count = savedLines.filter(one => one === line).length
        if (count > 1 || (count === 0 && !mayBeLost))
          checker.report(`R1: “${line}” is ${count} times in the shared note`)
      }
    },
  }
}
