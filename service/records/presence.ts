/** What the others in a shared note are shown of somebody: who it is, and where they write. */
import {fromBase64, toBase64} from '../../src/note-editor/page/base64'
import {modifyAwarenessUpdate} from '../../src/note-editor/page/sharedDocument'
import type {ServiceContext} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {localizedError} from './localizedErrors'
import {personOf} from './recordSerializers'

const LARGEST_UPDATE = 50_000

const isCount = (value: unknown) => Number.isSafeInteger(value) && (value as number) >= 0

const isId = (value: unknown) =>
  value == null || (isObject(value) && isCount(value.client) && isCount(value.clock))

/** A place in the document, as Yjs writes it. */
const isPlace = (value: unknown) =>
  isObject(value) &&
  isId(value.type) &&
  isId(value.item) &&
  (value.tname == null || typeof value.tname === 'string') &&
  // One that names nothing breaks the editor of everybody who reads it.
  (value.type ?? value.item ?? value.tname) != null

/** Nobody appears under another name, and nothing arrives that the others' pages would break on. */
export function sanitizePresence(tools: ServiceContext, update: string) {
  const person = personOf(tools.db, tools.userId)
  const shown = (state: unknown) => {
    if (!isObject(state)) return null
    const cursor = objectOrEmpty(state.cursor)
    return {
      user: {...person, color: stringOrEmpty(objectOrEmpty(state.user).color)},
      cursor: isPlace(cursor.anchor) && isPlace(cursor.head) ? cursor : null,
    }
  }
  try {
    if (update.length <= LARGEST_UPDATE)
      return toBase64(modifyAwarenessUpdate(fromBase64(update), shown))
  } catch {
    // It can't be read.
  }
  throw localizedError(tools, 400, 'invalid', 'update')
}
