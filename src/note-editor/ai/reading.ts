import {isRecord} from '@/auth/api/errors'
import {type Fields, objectOrEmpty} from '@/data/replyFields'

/** Helpers for parsing AI replies about notes, whose format varies. */

/** Returns the fields of a reply, which may be wrapped in `result`. */
export function readEnvelope(reply: unknown): Fields {
  const fields = objectOrEmpty(reply)
  return isRecord(fields.result) ? fields.result : fields
}

/** Returns the value of the first key that is set, even if the value is invalid. */
export const pick = (fields: Fields, ...keys: string[]): unknown =>
  keys.map(key => fields[key]).find(value => value !== null && value !== undefined)

export function pickText(fields: Fields, ...keys: string[]): string | null {
  const value = pick(fields, ...keys)
  return (typeof value === 'string' && value.trim()) || null
}

export function pickList(fields: Fields, ...keys: string[]): readonly unknown[] | null {
  const value = pick(fields, ...keys)
  return Array.isArray(value) ? value : null
}

export function truncateTitle(title: string, length: number): string {
  const line = title.replace(/\s+/g, ' ').trim()
  return line.length > length ? `${line.slice(0, length - 1).trimEnd()}…` : line
}

export function readConfidence(fields: Fields, fallback: number): number {
  const value = pick(fields, 'confidence', 'score')
  return typeof value === 'number' && Number.isFinite(value)
    ? Math.min(1, Math.max(0, value))
    : fallback
}

const randomNumber = () => Math.round(Math.random() * 100_000)

/** Returns an ID for an entry that has none. */
export const makeEntryId = (kind: 'task' | 'research' | 'source', index: number) =>
  `${kind}-${index}-${Date.now()}-${randomNumber()}`

export const makeMessageId = (sessionId: string, role: string) =>
  [sessionId, role, Date.now(), randomNumber()].join(':')
