import {isRecord} from '@/auth/api/errors'

/** The trimmed text of a field; everything else, an empty text too, counts as missing. */
export const textIn = (fields: Record<string, unknown>, name: string): string | undefined => {
  const value = fields[name]
  return typeof value === 'string' ? value.trim() || undefined : undefined
}

export const firstTextIn = (fields: Record<string, unknown>, ...names: string[]) =>
  names.map(name => textIn(fields, name)).find(text => text !== undefined)

/** The first of these fields that holds a list. */
export const listIn = (reply: unknown, names: readonly string[]): unknown[] | undefined =>
  isRecord(reply) ? names.map(name => reply[name]).find(Array.isArray) : undefined
