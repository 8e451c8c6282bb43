import {isRecord} from '@/auth/api/errors'
import type {Note} from '@/data/types'
import {getPersistableNoteContent} from '../content'

/** The same for documents whose fields only stand in another order, as another service may send them. */
const canonical = (value: unknown): string =>
  JSON.stringify(value, (_key, part: unknown) =>
    isRecord(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  )

export const isSameDocument = (left: unknown, right: unknown): boolean =>
  left === right || canonical(left) === canonical(right)

/** The last ones are enough: the store shows a save at once, and its confirmation soon after. */
const REMEMBERED = 3

type Text = Pick<Note, 'title' | 'content'>

/** Tells what was written here from what came from another device. */
export function createLocalWriteHistory(first: Text) {
  const keyOf = ({title, content}: Text) =>
    canonical([(title ?? '').trim(), getPersistableNoteContent(content)])
  let keys = [keyOf(first)]
  let known: Text | undefined
  return {
    add(text: Text) {
      keys = [...keys.slice(1 - REMEMBERED), keyOf(text)]
    },
    /** Another device's text has come in: nothing older is ours any more. */
    beginWith(text: Text) {
      keys = [keyOf(text)]
      known = undefined
    },
    has(text: Text): boolean {
      // The store is asked with every change of any record, mostly about the same note.
      if (text === known) return true
      const place = keys.indexOf(keyOf(text))
      if (place < 0) return false
      // What stood there before can only come back by another hand.
      keys = keys.slice(place)
      known = text
      return true
    },
  }
}
