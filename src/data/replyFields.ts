import {isRecord, readableReasonOrEmpty} from '@/auth/api/errors'

/** Helpers for parsing responses whose format varies. Malformed values are treated as missing. */

export type Fields = Record<string, unknown>

export const objectOrEmpty = (value: unknown): Fields => (isRecord(value) ? value : {})

/** Converts text or a number to text. Returns "" for 0 and all other values. */
export const plainText = (value: unknown): string =>
  typeof value === 'string' || (typeof value === 'number' && value !== 0) ? String(value) : ''

export const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

/** Returns the first non-blank text, trimmed. */
export function findFirstText(...values: unknown[]): string | null {
  for (const value of values) {
    const text = typeof value === 'string' ? value.trim() : ''
    if (text !== '') return text
  }
  return null
}

const EXCEPTION = /^\w*(Error|Exception)\b/

/** Returns the first error message that is suitable for users. Codes and exceptions are only logged. */
export function firstReason(...values: unknown[]): string | null {
  const texts = values.flatMap(value => findFirstText(value) ?? [])
  const reason = texts.find(text => readableReasonOrEmpty(text) !== '' && !EXCEPTION.test(text))
  if (reason === undefined && texts.length > 0) console.warn('[service]', ...texts)
  return reason ?? null
}

/** Returns the first of these fields that is an array. */
export const findListField = (reply: unknown, names: readonly string[]): unknown[] | undefined =>
  names.map(name => objectOrEmpty(reply)[name]).find(Array.isArray)

/** Parses each item of a list and removes those for which `read` returns null. */
export const readEach = <Item>(
  value: unknown,
  parse: (item: unknown, index: number) => Item | null,
): Item[] => (Array.isArray(value) ? value.map(parse).filter(item => item !== null) : [])
