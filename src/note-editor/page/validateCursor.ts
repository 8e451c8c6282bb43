const isCount = (value: unknown) => Number.isSafeInteger(value) && (value as number) >= 0

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const isId = (value: unknown) =>
  value == null || (isObject(value) && isCount(value.client) && isCount(value.clock))

/** A relative position, as Yjs encodes it in JSON. */
const isPosition = (value: unknown) =>
  isObject(value) &&
  isId(value.type) &&
  isId(value.item) &&
  (value.tname == null || typeof value.tname === 'string') &&
  (value.type ?? value.item ?? value.tname) != null

/**
 * Returns a peer's cursor, or null if it is invalid. Yjs throws on a position without an anchor in the document.
 * The editor would then miss remote edits and delete them with the next local one.
 */
export const validateCursor = (cursor: unknown) =>
  isObject(cursor) && isPosition(cursor.anchor) && isPosition(cursor.head) ? cursor : null
