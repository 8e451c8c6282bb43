import {isRecord} from '@/auth/api/errors'
import {type Fields, objectOrEmpty} from '@/data/replyFields'

/** What the readers of all AI replies about notes share: their shape varies from answer to answer. */

/** The fields of a reply, which may be wrapped in `result`. */
export function readEnvelope(reply: unknown): Fields {
  const fields = objectOrEmpty(reply)
  return isRecord(fields.result) ? fields.result : fields
}

/** The first key that is there decides, even if its value turns out to be of no use. */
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

export function cutTitle(title: string, length: number): string {
  const line = title.replace(/\s+/g, ' ').trim()
  return line.length > length ? `${line.slice(0, length - 1).trimEnd()}…` : line
}

export function readConfidence(fields: Fields, otherwise: number): number {
  const value = pick(fields, 'confidence', 'score')
  return typeof value === 'number' && Number.isFinite(value)
    ? Math.min(1, Math.max(0, value))
    : otherwise
}

const randomNumber = () => Math.round(Math.random() * 100_000)

/** For an entry that came without an id. */
export const makeEntryId = (kind: 'task' | 'research' | 'source', index: number) =>
  `${kind}-${index}-${Date.now()}-${randomNumber()}`

export const makeMessageId = (sessionId: string, role: string) =>
  [sessionId, role, Date.now(), randomNumber()].join(':')
