/**
 * Maps local IDs to the IDs that the service assigned. A screen opened with a local ID keeps working, because
 * IDs are resolved before each operation.
 */
export interface IdReplacements {
  add: (temporaryId: string, id: string) => void
  /** Marks a local ID whose record was never created. References to it resolve to null. */
  forget: (temporaryId: string) => void
  /** Returns the current ID. */
  resolve: <Id extends string | null | undefined>(id: Id) => Id
  /** Resolves all IDs in a record. Returns the same object when none changes. */
  resolveIn: <Item>(record: Item) => Item
}

const REFERENCES = ['id', 'workspaceId', 'eventId', 'parentId', 'noteId', 'seriesId'] as const
const EMBEDDED = ['workspace', 'series'] as const

export function createIdReplacements(): IdReplacements {
  const replacements = new Map<string, string>()
  const forgotten = new Set<string>()

  const resolve: IdReplacements['resolve'] = id => {
    let current: string | null | undefined = id
    while (current && replacements.has(current)) current = replacements.get(current)
    return current as typeof id
  }
  const resolveIn = <Item>(record: Item): Item => {
    if (replacements.size === 0 && forgotten.size === 0) return record
    if (typeof record === 'string') return resolve(record) as Item
    if (!record || typeof record !== 'object' || Array.isArray(record)) return record
    const fields = record as Record<string, unknown>
    const changes: Record<string, unknown> = {}
    for (const name of REFERENCES) {
      const id = fields[name]
      if (typeof id !== 'string') continue
      if (name !== 'id' && forgotten.has(id)) changes[name] = null
      else if (resolve(id) !== id) changes[name] = resolve(id)
    }
    for (const name of EMBEDDED) {
      const embedded = fields[name] as {id?: string} | null | undefined
      const resolved = embedded?.id && forgotten.has(embedded.id) ? null : resolveIn(embedded)
      if (resolved !== embedded) changes[name] = resolved
    }
    return Object.keys(changes).length > 0 ? {...record, ...changes} : record
  }

  return {
    add(temporaryId, id) {
      if (temporaryId !== id) replacements.set(temporaryId, id)
    },
    forget: temporaryId => void forgotten.add(temporaryId),
    resolve,
    resolveIn,
  }
}
