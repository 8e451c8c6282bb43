/** What crosses the wire between a client and the service, before anybody has checked it. */
import {serviceError} from './serviceError'
import type {RequestContext, ServiceReply} from './types'

/** A file that is read from the database only as fast as it is sent. */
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

/** A reply's content as it goes out: a page or a file as it is, everything else as JSON. */
export const serializeBody = ({body, headers}: Pick<ServiceReply, 'body' | 'headers'>) => {
  if (body === undefined) return null
  if (body instanceof Uint8Array) return body as Uint8Array<ArrayBuffer>
  if (body instanceof StreamedBody) return body.stream()
  return headers?.['content-type'] && typeof body === 'string' ? body : JSON.stringify(body)
}

/** Buffer is a hundred times as fast as atob and btoa, which hold up the service with a large note. */
export const decodeBase64 = (text: string): Uint8Array => Buffer.from(text, 'base64')
export const encodeBase64 = ({buffer, byteOffset, byteLength}: Uint8Array) =>
  Buffer.from(buffer, byteOffset, byteLength).toString('base64')

/** What the other side gets of a value. */
export const jsonRoundTrip = (value: unknown): unknown =>
  value === undefined ? undefined : JSON.parse(JSON.stringify(value))

/** Deeper than anybody writes: what reads a document part within part would break on it. */
const MOST_LEVELS = 500

/** Whether something that came in holds more than texts, numbers, lists and plain objects of them. */
export function isInvalidPayload(value: unknown, {mayHoldFiles = false} = {}) {
  let level = [value]
  for (let depth = 0; level.length > 0; depth += 1) {
    if (depth > MOST_LEVELS) return true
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

/** A request's fields; none when it came without any. */
export const objectOrEmpty = (body: unknown): Record<string, unknown> =>
  isObject(body) ? body : {}

/** The same for a request that says nothing without them. */
export function requireBodyFields({request}: RequestContext): Record<string, unknown> {
  if (!isObject(request.body)) throw serviceError(400, 'The request needs a body')
  return request.body
}

export const stringOrEmpty = (value: unknown) => (typeof value === 'string' ? value : '')
