import {isRecord, readableReasonOrEmpty} from '@/auth/api/errors'

/** For replies that the service words in several ways. What is malformed counts as missing. */

export type Fields = Record<string, unknown>

export const objectOrEmpty = (value: unknown): Fields => (isRecord(value) ? value : {})

/** A text or a number as text; "" for zero and whatever else a reply may hold in its place. */
export const plainText = (value: unknown): string =>
  typeof value === 'string' || (typeof value === 'number' && value !== 0) ? String(value) : ''

export const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

/** The first value that is text and not blank, trimmed. */
export function firstText(...values: unknown[]): string | null {
  for (const value of values) {
    const text = typeof value === 'string' ? value.trim() : ''
    if (text !== '') return text
  }
  return null
}

const EXCEPTION = /^\w*(Error|Exception)\b/

/** Why something failed, in the first words for a person. Codes and exceptions are for the log. */
export function firstReason(...values: unknown[]): string | null {
  const texts = values.flatMap(value => firstText(value) ?? [])
  const reason = texts.find(text => readableReasonOrEmpty(text) !== '' && !EXCEPTION.test(text))
  if (reason === undefined && texts.length > 0) console.warn('[service]', ...texts)
  return reason ?? null
}

/** The first of these fields that holds a list. */
export const findListField = (reply: unknown, names: readonly string[]): unknown[] | undefined =>
  names.map(name => objectOrEmpty(reply)[name]).find(Array.isArray)

/** What can't be read is left out. */
export const readEach = <Item>(
  value: unknown,
  read: (item: unknown, index: number) => Item | null,
): Item[] => (Array.isArray(value) ? value.map(read).filter(item => item !== null) : [])
