/**
 * How the account's lists have moved on since its document was written. A large document isn't worth
 * writing for every tick, so edits go into this small text until the document follows.
 */
import {isRecord, UserFacingError} from '@/auth/api/errors'

/** Records of the document that stand together in the new list: where they begin, and how many. */
type Run = [from: number, count: number]
type Piece = Run | object

type Lists = Record<string, readonly object[]>

const texts = new WeakMap<object, string>()

/** A record never changes, so its text is made once. */
function textOf(record: object): string {
  let text = texts.get(record)
  if (text === undefined) {
    text = JSON.stringify(record)
    texts.set(record, text)
  }
  return text
}

const placesIn = new WeakMap<readonly object[], Map<object, number>>()

/** Finds a record that has moved. One document serves many edits, and most never ask. */
function findPlace(before: readonly object[], record: object): number | undefined {
  let places = placesIn.get(before)
  if (!places) {
    places = new Map(before.map((held, at) => [held, at]))
    placesIn.set(before, places)
  }
  return places.get(record)
}

function describeList(before: readonly object[], after: readonly object[]): Piece[] {
  const pieces: Piece[] = []
  let run: Run | null = null
  /** Where the next record would stand if nothing had changed. */
  let next = 0
  const addHeld = (at: number) => {
    if (run && run[0] + run[1] === at) run[1] += 1
    else pieces.push((run = [at, 1]))
    next = at + 1
  }
  for (let at = 0; at < after.length; at += 1) {
    const record = after[at]!
    if (record === before[next]) addHeld(next)
    else if (record === before[next + 1]) addHeld(next + 1)
    else {
      const isReplaced = after[at + 1] !== undefined && after[at + 1] === before[next + 1]
      const place = isReplaced ? undefined : findPlace(before, record)
      if (place === undefined) {
        pieces.push(record)
        run = null
      } else addHeld(place)
    }
  }
  return pieces
}

interface DocumentDelta {
  text: string
  /** The longest record among them: a long note alone is no reason to write the whole document. */
  longest: number
}

/** `stamp` names the document that `before` was written to. */
export function createDelta(
  stamp: string,
  before: Lists,
  after: Lists,
  rest: object,
): DocumentDelta {
  let longest = 0
  const lists = Object.keys(after).map(name => {
    const pieces = describeList(before[name] ?? [], after[name]!).map(piece => {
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
 * The document with those changes made to it. Throws when they name records that it doesn't have:
 * then the text is as unreadable as one that is no JSON.
 */
export function applyDelta(
  document: Record<string, unknown>,
  changes: unknown,
): Record<string, unknown> {
  if (!isRecord(changes) || !isRecord(changes.lists) || !isRecord(changes.rest))
    throw new UserFacingError('The later changes are no record')
  const lists = Object.entries(changes.lists).map(([name, pieces]) => {
    const held = Array.isArray(document[name]) ? (document[name] as unknown[]) : []
    if (!Array.isArray(pieces)) throw new UserFacingError('The later changes hold no list')
    const records = pieces.flatMap((piece: unknown) => {
      if (!isRun(piece)) return [piece]
      const [from, count] = piece
      if (from < 0 || from + count > held.length)
        throw new UserFacingError('The later changes belong to another document')
      return held.slice(from, from + count)
    })
    return [name, records] as const
  })
  return {...document, ...Object.fromEntries(lists), ...changes.rest}
}
