/** A text or a number as text; "" for zero and whatever else a reply may hold in its place. */
export const plainText = (value: unknown): string =>
  typeof value === 'string' || (typeof value === 'number' && value !== 0) ? String(value) : ''
