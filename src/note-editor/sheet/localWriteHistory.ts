import {isRecord} from '@/auth/api/errors'
import type {Note} from '@/data/types'
import {getPersistableNoteContent} from '../content'

/** Serializes a value with sorted keys, because services may send a document's fields in a different order. */
const serializeCanonically = (value: unknown): string =>
  JSON.stringify(value, (_key, part: unknown) =>
    isRecord(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  )

export const isSameDocument = (left: unknown, right: unknown): boolean =>
  left === right || serializeCanonically(left) === serializeCanonically(right)

/** Three writes are enough, because the store returns each save at once and its confirmation soon after. */
const MAX_WRITES = 3

type Text = Pick<Note, 'title' | 'content'>

/** Remembers what was written on this device, to distinguish it from changes made on another device. */
export function createLocalWriteHistory(first: Text) {
  const keyOf = ({title, content}: Text) =>
    serializeCanonically([(title ?? '').trim(), getPersistableNoteContent(content)])
  let keys = [keyOf(first)]
  let lastMatch: Text | undefined
  return {
    add(text: Text) {
      keys = [...keys.slice(1 - MAX_WRITES), keyOf(text)]
    },
    /** Replaces the history after a remote change was applied. */
    resetTo(text: Text) {
      keys = [keyOf(text)]
      lastMatch = undefined
    },
    has(text: Text): boolean {
      // This runs on every change in the store, mostly with the same note.
      if (text === lastMatch) return true
      const index = keys.indexOf(keyOf(text))
      if (index < 0) return false
      // Forget older versions: if one of them reappears, another device has written it.
      keys = keys.slice(index)
      lastMatch = text
      return true
    },
  }
}
