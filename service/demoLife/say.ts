import type {ServiceLocale} from '../types'

export type Text = Readonly<Record<ServiceLocale, string>>

/** The same in one language. */
export type Said<Value> = Value extends Text
  ? string
  : Value extends object
    ? {[Key in keyof Value]: Said<Value[Key]>}
    : Value

const isText = (value: object): value is Text => 'ru' in value && typeof value.ru === 'string'

export function say<Value>(value: Value, locale: ServiceLocale): Said<Value> {
  const said = (part: unknown): unknown => {
    if (typeof part !== 'object' || part === null) return part
    if (isText(part)) return part[locale]
    if (Array.isArray(part)) return part.map(said)
    return Object.fromEntries(Object.entries(part).map(([key, entry]) => [key, said(entry)]))
  }
  return said(value) as Said<Value>
}
