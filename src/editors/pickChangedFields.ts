import {isDeepEqual} from '@/data/model/lists'

/** They say which record is meant. */
const IDENTITY = ['id', 'seriesId', 'occurrenceAt', 'isVirtual']

/**
 * Of a saved record only what the user has changed in its editor: the rest is what the form was filled
 * with, and somebody may have changed it since.
 */
export const pickChangedFields = <Fields extends object>(
  fields: Fields,
  changes: readonly string[] | undefined,
): Partial<Fields> =>
  changes
    ? (Object.fromEntries(
        Object.entries(fields).filter(
          ([name]) => IDENTITY.includes(name) || changes.includes(name),
        ),
      ) as Partial<Fields>)
    : fields

/** The fields of a payload that hold what differs between two contents of a form. */
export function listChangedFields<Content extends object, Field extends string>(
  before: Content,
  after: Content,
  fieldsOf: Record<keyof Content, readonly Field[]>,
): Field[] {
  const parts = Object.keys(fieldsOf) as (keyof Content)[]
  const changed = parts.filter(part => !isDeepEqual(before[part], after[part]))
  return [...new Set(changed.flatMap(part => fieldsOf[part]))]
}
