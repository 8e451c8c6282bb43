/**
 * The changes of the account's lists since its document was written. Writing a large document on every edit
 * would be slow, so edits are written as this small delta.
 */
import {isRecord, UserFacingError} from '@/auth/api/errors'

/** A range of unchanged records from the account document: start index and length. */
type Run = [from: number, count: number]
type Piece = Run | object

type Lists = Record<string, readonly object[]>

const recordTexts = new WeakMap<object, string>()

/** Returns the record's JSON, cached because records are immutable. */
function textOf(record: object): string {
  let text = recordTexts.get(record)
  if (text === undefined) {
    text = JSON.stringify(record)
    recordTexts.set(record, text)
  }
  return text
}

const indexesByList = new WeakMap<readonly object[], Map<object, number>>()

/**
 * Finds the index of a moved record. The map is built on first use and cached per list, because most edits
 * don't need it.
 */
function findIndex(before: readonly object[], record: object): number | undefined {
  let indexes = indexesByList.get(before)
  if (!indexes) {
    indexes = new Map(before.map((record, at) => [record, at]))
    indexesByList.set(before, indexes)
  }
  return indexes.get(record)
}

function diffList(before: readonly object[], after: readonly object[]): Piece[] {
  const pieces: Piece[] = []
  let run: Run | null = null
  /** Index in `before` where the next record is if nothing has changed. */
  let next = 0
  const addExisting = (at: number) => {
    if (run && run[0] + run[1] === at) run[1] += 1
    else pieces.push((run = [at, 1]))
    next = at + 1
  }
  for (let at = 0; at < after.length; at += 1) {
    const record = after[at]!
    if (record === before[next]) addExisting(next)
    else if (record === before[next + 1]) addExisting(next + 1)
    else {
      const isReplaced = after[at + 1] !== undefined && after[at + 1] === before[next + 1]
      const index = isReplaced ? undefined : findIndex(before, record)
      if (index === undefined) {
        pieces.push(record)
        run = null
      } else addExisting(index)
    }
  }
  return pieces
}

interface DocumentDelta {
  text: string
  /** Length of the longest record in the delta. A single long note is no reason to rewrite the account document. */
  longest: number
}

/** Builds the delta from `before` to `after`. `stamp` identifies the account document that contains `before`. */
export function createDelta(
  stamp: string,
  before: Lists,
  after: Lists,
  rest: object,
): DocumentDelta {
  let longest = 0
  const lists = Object.keys(after).map(name => {
    const pieces = diffList(before[name] ?? [], after[name]!).map(piece => {
      if (Array.isArray(piece)) return JSON.stringify(piece)
      const text = textOf(piece)
      longest = Math.max(longest, text.length)
      return text
    })
    return `${JSON.stringify(name)}:[${pieces.join(',')}]`
  })
  const text = `{"stamp":${JSON.stringify(stamp)},"lists":{${lists.join(',')}},"rest":${JSON.stringify(rest)}}`
  return {text, longest}
}

const isRun = (piece: unknown): piece is Run =>
  Array.isArray(piece) && piece.length === 2 && piece.every(part => Number.isSafeInteger(part))

/**
 * Applies the delta to its document. Throws when it refers to records that the account document doesn't have, like for
 * invalid JSON.
 */
export function applyDelta(
  document: Record<string, unknown>,
  changes: unknown,
): Record<string, unknown> {
  if (!isRecord(changes) || !isRecord(changes.lists) || !isRecord(changes.rest))
    throw new UserFacingError('The later changes are no record')
  const lists = Object.entries(changes.lists).map(([name, pieces]) => {
    const previousRecords = Array.isArray(document[name]) ? (document[name] as unknown[]) : []
    if (!Array.isArray(pieces)) throw new UserFacingError('The later changes hold no list')
    const records = pieces.flatMap((piece: unknown) => {
      if (!isRun(piece)) return [piece]
      const [from, count] = piece
      if (from < 0 || from + count > previousRecords.length)
        throw new UserFacingError('The later changes belong to another document')
      return previousRecords.slice(from, from + count)
    })
    return [name, records] as const
  })
  return {...document, ...Object.fromEntries(lists), ...changes.rest}
}
