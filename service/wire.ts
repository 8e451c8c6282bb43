/** What crosses the wire between a client and the service, before anybody has checked it. */

/** What the other side gets of a value. */
export const overTheWire = (value: unknown): unknown =>
  value === undefined ? undefined : JSON.parse(JSON.stringify(value))

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** A request's fields; none when it came without any. */
export const bodyOf = (body: unknown): Record<string, unknown> => (isObject(body) ? body : {})

export const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
