/** Request and reply bodies: validation and encoding. */
import {serviceError} from './serviceError'
import type {RequestContext, ServiceReply} from './types'

/** A reply's body that is read from the database only as fast as the client downloads it. */
export class StreamedBody {
  constructor(private readonly read: () => Iterable<Uint8Array>) {}

  stream() {
    const pieces = this.read()[Symbol.iterator]()
    return new ReadableStream<Uint8Array<ArrayBuffer>>({
      pull(controller) {
        const {done, value} = pieces.next()
        if (done) controller.close()
        else controller.enqueue(value as Uint8Array<ArrayBuffer>)
      },
    })
  }
}

/** Serializes a reply's body: pages and files as they are, everything else as JSON. */
export const serializeBody = ({body, headers}: Pick<ServiceReply, 'body' | 'headers'>) => {
  if (body === undefined) return null
  if (body instanceof Uint8Array) return body as Uint8Array<ArrayBuffer>
  if (body instanceof StreamedBody) return body.stream()
  return headers?.['content-type'] && typeof body === 'string' ? body : JSON.stringify(body)
}

/** Buffer is a hundred times as fast as atob and btoa, which block the service with a large note. */
export const decodeBase64 = (text: string): Uint8Array => Buffer.from(text, 'base64')
export const encodeBase64 = ({buffer, byteOffset, byteLength}: Uint8Array) =>
  Buffer.from(buffer, byteOffset, byteLength).toString('base64')

/** Returns the value as the other side receives it. */
export const jsonRoundTrip = (value: unknown): unknown =>
  value === undefined ? undefined : JSON.parse(JSON.stringify(value))

/** Documents nested more deeply would overflow the stack of recursive code. */
const MAX_DEPTH = 500

/** Returns whether the value is nested too deeply or contains binary data outside of uploads. */
export function isInvalidPayload(value: unknown, {mayHoldFiles = false} = {}) {
  let level = [value]
  for (let depth = 0; level.length > 0; depth += 1) {
    if (depth > MAX_DEPTH) return true
    const parts: unknown[] = []
    for (const part of level) {
      if (typeof part !== 'object' || part === null) continue
      if (ArrayBuffer.isView(part) && !mayHoldFiles) return true
      if (!ArrayBuffer.isView(part)) for (const inner of Object.values(part)) parts.push(inner)
    }
    level = parts
  }
  return false
}

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Returns the body's fields, or an empty object if there is no body. */
export const objectOrEmpty = (body: unknown): Record<string, unknown> =>
  isObject(body) ? body : {}

/** Returns the body's fields. Throws if there is no body. */
export function requireBodyFields({request}: RequestContext): Record<string, unknown> {
  if (!isObject(request.body)) throw serviceError(400, 'The request needs a body')
  return request.body
}

export const stringOrEmpty = (value: unknown) => (typeof value === 'string' ? value : '')

const MAX_PAGE_SIZE = 100

/** Parses a query parameter as a whole number from 1, by default as the size of a page. */
export function parseCount(text: string | null, fallback: number, max = MAX_PAGE_SIZE) {
  const count = Number(text)
  return Number.isSafeInteger(count) && count > 0 ? Math.min(count, max) : fallback
}
