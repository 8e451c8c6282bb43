/**
 * An account's copy on the device: one document, and beside a large one the small text of what has
 * changed since it was written (laterChanges.ts). Whatever of the two a killed app had written last,
 * they fit together: each text of changes names its document. The text that was written last ends with a
 * mark of its own, by which it can be recognised without being read.
 */
import {isRecord, UserFacingError} from '@/auth/api/errors'
import type {KeyValueStore} from '@/platform/types'
import {applyDelta, createDelta} from './documentDelta'

/** In characters. Writing this much at every edit goes unnoticed. */
const FULL_WRITE_MAX_LENGTH = 128 * 1024
/** A document that lags behind costs nothing while the user works. */
const IDLE_MS = 30_000
/** Made into text at once; the app answers between two such portions. */
const STRINGIFY_CHUNK_SIZE = 200

type Lists = Record<string, readonly object[]>

export interface StoredAccount {
  lists: Lists
  /** Small values, written whole each time. */
  rest: Record<string, unknown>
}

/** The document as it stands on the device. */
interface Base {
  stamp: string
  length: number
  lists: Lists
}

interface DocumentDependencies {
  storage: KeyValueStore
  key: string
  unreadableKey: string
  /** What has to be on the device now; null when nothing may be written. */
  read: () => StoredAccount | null
  createStamp: () => string
  scheduleTimeout: (ms: number, callback: () => void) => () => void
  /** In turn with all other work on the document. */
  inTurn: (job: () => Promise<void>) => Promise<void>
  small?: number
}

interface AccountDocument {
  /** The stored fields; null where there are none. Throws when they can't be had or understood. */
  load: () => Promise<Record<string, unknown> | null>
  /**
   * What was loaded turned out to be unusable: it is put aside before anything replaces it. False when
   * it couldn't even be had.
   */
  quarantine: () => boolean
  write: () => Promise<void>
  /** The mark of what is on the device now; null while that isn't known. */
  getWriteId: () => string | null
  /** Writes the whole document if it lags behind. */
  compact: () => Promise<void>
  remove: () => Promise<void>
}

export const getDeltaKey = (key: string) => `${key}:changes`

/** Whether that text is the one that was written last when the mark was noted. */
export const endsWithWriteId = (text: string, mark: string) =>
  text.endsWith(`"${mark}"}`) || text.endsWith(`"${mark}"]`)

const join = (members: readonly string[]) => `{${members.join(',')}}`

/** In the order of the fields; the stamp stands last. */
const member = (name: string, text: string) => `${JSON.stringify(name)}:${text}`

function readDocument(text: string): Record<string, unknown> {
  const stored: unknown = JSON.parse(text)
  if (!isRecord(stored)) throw new UserFacingError('The account cache is no record')
  return stored
}

function readVersions(text: string): unknown[] {
  const versions: unknown = JSON.parse(text)
  if (!Array.isArray(versions)) throw new UserFacingError('The later changes are no list')
  return versions
}

const isOwn = (version: unknown, stamp: unknown) => isRecord(version) && version.stamp === stamp

/** The document with the changes that name it. */
function withChanges(stored: Record<string, unknown>, versions: unknown[]) {
  const own = versions.find(version => isOwn(version, stored.stamp))
  return own ? applyDelta(stored, own) : stored
}

/** What both texts say together. */
export function readStoredAccount(text: string, changes: string | null | undefined) {
  const stored = readDocument(text)
  return changes ? withChanges(stored, readVersions(changes)) : stored
}

const hasMoved = (before: Lists, after: Lists) =>
  Object.keys(after).some(name => {
    const held = before[name] ?? []
    const now = after[name]!
    return held.length !== now.length || now.some((record, at) => record !== held[at])
  })

const none = (base: Pick<Base, 'stamp' | 'lists'>, rest: object) =>
  createDelta(base.stamp, base.lists, base.lists, rest).text

export function createAccountDocument(dependencies: DocumentDependencies): AccountDocument {
  const {storage, key, unreadableKey, read, createStamp, scheduleTimeout, inTurn} = dependencies
  const small = dependencies.small ?? FULL_WRITE_MAX_LENGTH
  const changesKey = getDeltaKey(key)
  /** Null while nothing is known of the document on the device: then the next write is a whole one. */
  let base: Base | null = null
  /** How the device's copy has moved on since then; null while that isn't known. */
  let written: string | null = null
  let hasChangesKey = false
  let mark: string | null = null
  /** Every copy since the account's first has had its own number. */
  let copies = 0
  let loaded: [key: string, text: string | null][] = []
  let unreadable: typeof loaded = []
  let isCatchingUp = false
  let cancelCatchUp = () => {}

  function forget() {
    base = null
    written = null
    mark = null
  }

  async function putAside() {
    for (const [place, text] of unreadable) if (text !== null) await storage.setItem(place, text)
    unreadable = []
  }

  async function writeWhole({lists, rest}: StoredAccount) {
    const stamp = createStamp()
    const text = JSON.stringify({...lists, ...rest, stamp})
    forget()
    await storage.setItem(key, text)
    // Another tab may have taken over meanwhile, and put changes of its own there.
    if (!read()) return
    // Whoever looks for the mark of a large account needn't read its document.
    if (text.length >= small) await storage.setItem(changesKey, JSON.stringify([stamp]))
    else if (hasChangesKey) await storage.removeItem(changesKey)
    hasChangesKey = text.length >= small
    base = {stamp, length: text.length, lists}
    written = none(base, rest)
    mark = stamp
  }

  const nextMark = () => `${base?.stamp}.${(copies += 1)}`

  async function writeChanges(changes: string, next = nextMark()) {
    written = null
    mark = null
    hasChangesKey = true
    await storage.setItem(changesKey, `[${changes},"${next}"]`)
    written = changes
    mark = next
  }

  /** The text of a large account, made bit by bit; what changes meanwhile isn't in it. */
  async function makeText({lists, rest}: StoredAccount, stamp: string): Promise<string> {
    const members: string[] = []
    for (const [name, records] of Object.entries(lists)) {
      const portions: string[] = []
      for (let at = 0; at < records.length; at += STRINGIFY_CHUNK_SIZE) {
        if (at > 0) await new Promise<void>(resolve => void scheduleTimeout(0, resolve))
        portions.push(JSON.stringify(records.slice(at, at + STRINGIFY_CHUNK_SIZE)).slice(1, -1))
      }
      members.push(member(name, `[${portions.join(',')}]`))
    }
    for (const [name, value] of Object.entries({...rest, stamp}))
      if (value !== undefined) members.push(member(name, JSON.stringify(value)))
    return join(members)
  }

  /** The changes fit the old document and the new one, so that the app may end before, between or after. */
  async function replaceWhole(text: string, stamp: string, {lists}: StoredAccount) {
    const now = read()
    if (!now || !base) return
    const older = createDelta(base.stamp, base.lists, now.lists, now.rest)
    const newer = createDelta(stamp, lists, now.lists, now.rest)
    // The same copy in another form keeps its mark.
    const ownMark = (older.text === written && mark) || nextMark()
    await writeChanges(`${older.text},${newer.text}`, ownMark)
    // One that has taken over builds on the document that it found.
    if (!read()) return
    forget()
    await storage.setItem(key, text)
    base = {stamp, length: text.length, lists}
    written = newer.text
    mark = ownMark
  }

  async function compact() {
    cancelCatchUp()
    const state = read()
    if (isCatchingUp || !state || !base || !hasMoved(base.lists, state.lists)) return
    isCatchingUp = true
    const stamp = createStamp()
    try {
      const text = await makeText(state, stamp)
      await inTurn(() => replaceWhole(text, stamp, state))
    } catch {
      // The next change writes what is missing.
    } finally {
      isCatchingUp = false
    }
  }

  function catchUpIn(ms: number) {
    cancelCatchUp()
    cancelCatchUp = scheduleTimeout(ms, () => void compact())
  }

  /** What is known now of the two texts that were read. */
  function recognise(stored: Record<string, unknown>, length: number, versions: unknown[] | null) {
    const {stamp} = stored
    if (typeof stamp !== 'string') return
    const fields = Object.entries(stored)
    const lists = Object.fromEntries(fields.filter(([, value]) => Array.isArray(value))) as Lists
    base = {stamp, length, lists}
    const own = versions?.find(version => isOwn(version, stamp))
    const rest = fields.filter(([name]) => !(name in lists) && name !== 'stamp')
    written = own ? JSON.stringify(own) : none(base, Object.fromEntries(rest))
    const last = length < small ? stamp : versions?.at(-1)
    mark = typeof last === 'string' ? last : null
    copies = Number(mark?.split('.')[1] ?? 0)
  }

  return {
    compact,
    getWriteId: () => mark,
    async load() {
      forget()
      isCatchingUp = false
      loaded = []
      const [text, changes] = await Promise.all([storage.getItem(key), storage.getItem(changesKey)])
      loaded = [
        [unreadableKey, text],
        [getDeltaKey(unreadableKey), changes],
      ]
      hasChangesKey = changes !== null
      if (text === null) return null
      const stored = readDocument(text)
      let versions: unknown[] | null = null
      try {
        versions = changes === null ? null : readVersions(changes)
        const moved = versions ? withChanges(stored, versions) : stored
        recognise(stored, text.length, versions)
        return moved
      } catch {
        // The document is still worth more than nothing.
        unreadable = loaded
        return stored
      }
    },
    quarantine() {
      unreadable = loaded
      forget()
      return loaded.length > 0
    },
    async write() {
      const state = read()
      if (!state) return
      // Of a large account it is the largest thing in memory, and was understood.
      loaded = []
      await putAside()
      if (!base) return writeWhole(state)
      const changes = createDelta(base.stamp, base.lists, state.lists, state.rest)
      if (changes.text !== written || !mark) {
        if (base.length < small || changes.text.length > base.length / 2) return writeWhole(state)
        await writeChanges(changes.text)
      }
      // Without a connection each try to send moves something, which mustn't write a large account again.
      if (changes.text.length > small / 8 && hasMoved(base.lists, state.lists))
        catchUpIn(changes.text.length > small + changes.longest ? 0 : IDLE_MS)
    },
    async remove() {
      cancelCatchUp()
      unreadable = []
      forget()
      for (const place of [unreadableKey, key])
        for (const name of [getDeltaKey(place), place]) await storage.removeItem(name)
    },
  }
}
