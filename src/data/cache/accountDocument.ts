/**
 * Stores an account as one JSON document. A large one also has a small delta with the changes since it was written
 * (documentDelta.ts). Each delta names the document that it belongs to, so the pair is consistent even if the app is
 * killed between two writes. The last text written ends with a write ID, which can be checked without parsing the text.
 */
import {isRecord, UserFacingError} from '@/auth/api/errors'
import type {KeyValueStore} from '@/platform/types'
import {applyDelta, createDelta} from './documentDelta'

/** In characters. Up to this size the full document is written on every edit, which is fast enough. */
const FULL_WRITE_MAX_LENGTH = 128 * 1024
/** The delay before a large document is rewritten with its delta. */
const IDLE_MS = 30_000
/** The number of records stringified in one go. Between two chunks the app can respond. */
const STRINGIFY_CHUNK_SIZE = 200

type Lists = Record<string, readonly object[]>

export interface StoredAccount {
  lists: Lists
  /** Small values that are always written in full. */
  rest: Record<string, unknown>
}

/** The account document as last written in full. Later changes are stored as a delta to it. */
interface WrittenDocument {
  stamp: string
  length: number
  lists: Lists
}

interface DocumentDependencies {
  storage: KeyValueStore
  key: string
  unreadableKey: string
  /** Returns the data to save; null when writing isn't allowed. */
  read: () => StoredAccount | null
  createStamp: () => string
  scheduleTimeout: (ms: number, callback: () => void) => () => void
  /** Runs a job after all other operations on the account document. */
  runInOrder: (job: () => Promise<void>) => Promise<void>
  fullWriteMaxLength?: number
}

interface AccountDocument {
  /** Returns the stored fields; null when there are none. Throws when they can't be read or parsed. */
  load: () => Promise<Record<string, unknown> | null>
  /**
   * Keeps an unusable document under another key before it is overwritten. Returns false when nothing could
   * be read.
   */
  quarantine: () => boolean
  write: () => Promise<void>
  /** The ID of the last write; null when unknown. */
  getWriteId: () => string | null
  /** Writes the full document if it has a delta. */
  compact: () => Promise<void>
  remove: () => Promise<void>
}

export const getDeltaKey = (key: string) => `${key}:changes`

/** Returns whether the text was written by this write. */
export const endsWithWriteId = (text: string, writeId: string) =>
  text.endsWith(`"${writeId}"}`) || text.endsWith(`"${writeId}"]`)

const join = (members: readonly string[]) => `{${members.join(',')}}`

/** Returns one property of a JSON object. */
const stringifyMember = (name: string, text: string) => `${JSON.stringify(name)}:${text}`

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

const matchesStamp = (version: unknown, stamp: unknown) =>
  isRecord(version) && version.stamp === stamp

/** Applies the delta that names this account document, if there is one. */
function applyMatchingDelta(stored: Record<string, unknown>, versions: unknown[]) {
  const ownDelta = versions.find(version => matchesStamp(version, stored.stamp))
  return ownDelta ? applyDelta(stored, ownDelta) : stored
}

/** Parses the account document and applies its delta. */
export function readStoredAccount(text: string, changes: string | null | undefined) {
  const stored = readDocument(text)
  return changes ? applyMatchingDelta(stored, readVersions(changes)) : stored
}

const hasChanged = (before: Lists, after: Lists) =>
  Object.keys(after).some(name => {
    const previousRecords = before[name] ?? []
    const currentRecords = after[name]!
    return (
      previousRecords.length !== currentRecords.length ||
      currentRecords.some((record, at) => record !== previousRecords[at])
    )
  })

const createEmptyDelta = (base: Pick<WrittenDocument, 'stamp' | 'lists'>, rest: object) =>
  createDelta(base.stamp, base.lists, base.lists, rest).text

export function createAccountDocument(dependencies: DocumentDependencies): AccountDocument {
  const {storage, key, unreadableKey, read, createStamp, scheduleTimeout, runInOrder} = dependencies
  const fullWriteMaxLength = dependencies.fullWriteMaxLength ?? FULL_WRITE_MAX_LENGTH
  const changesKey = getDeltaKey(key)
  /** Null when the stored document is unknown. Then the next write is a full one. */
  let base: WrittenDocument | null = null
  /** The stored delta; null when unknown. */
  let storedDelta: string | null = null
  let hasChangesKey = false
  let writeId: string | null = null
  /** Counts the writes, so that each has its own ID. */
  let writeCount = 0
  let loaded: [key: string, text: string | null][] = []
  let unreadable: typeof loaded = []
  let isCompacting = false
  let cancelCompaction = () => {}

  function clearState() {
    base = null
    storedDelta = null
    writeId = null
  }

  async function saveUnreadable() {
    for (const [storageKey, text] of unreadable)
      if (text !== null) await storage.setItem(storageKey, text)
    unreadable = []
  }

  async function writeFullDocument({lists, rest}: StoredAccount) {
    const stamp = createStamp()
    const text = JSON.stringify({...lists, ...rest, stamp})
    clearState()
    await storage.setItem(key, text)
    // Another browser tab may have taken over and written its own delta.
    if (!read()) return
    // For a large account the write ID is also stored under the small delta key, so that checking it doesn't require
    // reading the account document.
    if (text.length >= fullWriteMaxLength)
      await storage.setItem(changesKey, JSON.stringify([stamp]))
    else if (hasChangesKey) await storage.removeItem(changesKey)
    hasChangesKey = text.length >= fullWriteMaxLength
    base = {stamp, length: text.length, lists}
    storedDelta = createEmptyDelta(base, rest)
    writeId = stamp
  }

  const createWriteId = () => `${base?.stamp}.${(writeCount += 1)}`

  async function writeDelta(changes: string, next = createWriteId()) {
    storedDelta = null
    writeId = null
    hasChangesKey = true
    await storage.setItem(changesKey, `[${changes},"${next}"]`)
    storedDelta = changes
    writeId = next
  }

  /** Stringifies a large account in chunks. Later changes aren't included. */
  async function stringifyInChunks({lists, rest}: StoredAccount, stamp: string): Promise<string> {
    const members: string[] = []
    for (const [name, records] of Object.entries(lists)) {
      const portions: string[] = []
      for (let at = 0; at < records.length; at += STRINGIFY_CHUNK_SIZE) {
        if (at > 0) await new Promise<void>(resolve => void scheduleTimeout(0, resolve))
        portions.push(JSON.stringify(records.slice(at, at + STRINGIFY_CHUNK_SIZE)).slice(1, -1))
      }
      members.push(stringifyMember(name, `[${portions.join(',')}]`))
    }
    for (const [name, value] of Object.entries({...rest, stamp}))
      if (value !== undefined) members.push(stringifyMember(name, JSON.stringify(value)))
    return join(members)
  }

  /**
   * Replaces the account document. The deltas for the old and the new document are written first, so the data is
   * complete whenever the app is killed.
   */
  async function replaceDocument(text: string, stamp: string, {lists}: StoredAccount) {
    const currentState = read()
    if (!currentState || !base) return
    const older = createDelta(base.stamp, base.lists, currentState.lists, currentState.rest)
    const newer = createDelta(stamp, lists, currentState.lists, currentState.rest)
    // The content is the same, so the write ID stays valid.
    const nextWriteId = (older.text === storedDelta && writeId) || createWriteId()
    await writeDelta(`${older.text},${newer.text}`, nextWriteId)
    // If another tab has taken over, it writes deltas to the stored document, so the account document must not be
    // replaced.
    if (!read()) return
    clearState()
    await storage.setItem(key, text)
    base = {stamp, length: text.length, lists}
    storedDelta = newer.text
    writeId = nextWriteId
  }

  async function compact() {
    cancelCompaction()
    const state = read()
    if (isCompacting || !state || !base || !hasChanged(base.lists, state.lists)) return
    isCompacting = true
    const stamp = createStamp()
    try {
      const text = await stringifyInChunks(state, stamp)
      await runInOrder(() => replaceDocument(text, stamp, state))
    } catch {
      // After a failed write, the next edit writes the missing changes.
    } finally {
      isCompacting = false
    }
  }

  function scheduleCompaction(ms: number) {
    cancelCompaction()
    cancelCompaction = scheduleTimeout(ms, () => void compact())
  }

  /** Restores the state of this module from the loaded document and delta. */
  function restoreState(
    stored: Record<string, unknown>,
    length: number,
    versions: unknown[] | null,
  ) {
    const {stamp} = stored
    if (typeof stamp !== 'string') return
    const fields = Object.entries(stored)
    const lists = Object.fromEntries(fields.filter(([, value]) => Array.isArray(value))) as Lists
    base = {stamp, length, lists}
    const ownDelta = versions?.find(version => matchesStamp(version, stamp))
    const rest = fields.filter(([name]) => !(name in lists) && name !== 'stamp')
    storedDelta = ownDelta
      ? JSON.stringify(ownDelta)
      : createEmptyDelta(base, Object.fromEntries(rest))
    const last = length < fullWriteMaxLength ? stamp : versions?.at(-1)
    writeId = typeof last === 'string' ? last : null
    writeCount = Number(writeId?.split('.')[1] ?? 0)
  }

  return {
    compact,
    getWriteId: () => writeId,
    async load() {
      clearState()
      isCompacting = false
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
        const merged = versions ? applyMatchingDelta(stored, versions) : stored
        restoreState(stored, text.length, versions)
        return merged
      } catch {
        // The delta is unreadable, but the account document can still be used.
        unreadable = loaded
        return stored
      }
    },
    quarantine() {
      unreadable = loaded
      clearState()
      return loaded.length > 0
    },
    async write() {
      const state = read()
      if (!state) return
      // Frees the loaded text, which is large and no longer needed.
      loaded = []
      await saveUnreadable()
      if (!base) return writeFullDocument(state)
      const changes = createDelta(base.stamp, base.lists, state.lists, state.rest)
      if (changes.text !== storedDelta || !writeId) {
        if (base.length < fullWriteMaxLength || changes.text.length > base.length / 2)
          return writeFullDocument(state)
        await writeDelta(changes.text)
      }
      // Offline, every failed attempt changes the outbox. That must not rewrite a large document each time.
      if (changes.text.length > fullWriteMaxLength / 8 && hasChanged(base.lists, state.lists))
        scheduleCompaction(changes.text.length > fullWriteMaxLength + changes.longest ? 0 : IDLE_MS)
    },
    async remove() {
      cancelCompaction()
      unreadable = []
      clearState()
      for (const storageKey of [unreadableKey, key])
        for (const name of [getDeltaKey(storageKey), storageKey]) await storage.removeItem(name)
    },
  }
}
