/*
 * Turns data written in all languages into data in one. `localize` walks a value of any depth,
 * swaps each object recognised as a text for its string in the chosen locale and builds new
 * containers around the results, so the input stays unchanged.
 */
import type {ServiceLocale} from '../types'

/**
 * The record requires each locale, so a new member of `ServiceLocale` makes incomplete texts fail
 * to compile.
 */
export type LocalizedText = Readonly<Record<ServiceLocale, string>>

/** `Value` with each localized text replaced by a plain string. */
export type Localized<Value> = Value extends LocalizedText
  ? string
  : Value extends object
    ? {[Key in keyof Value]: Localized<Value[Key]>}
    : Value

/**
 * A string under `ru` is the whole test. No other object may have such a key, since it would be
 * replaced by one string and lose its remaining fields.
 */
const isText = (value: object): value is LocalizedText =>
  'ru' in value && typeof value.ru === 'string'

/**
 * Meant for plain data: a `Date` or `Map` has no entries for `Object.entries` to list and would
 * come out as an empty object.
 */
export function localize<Value>(value: Value, locale: ServiceLocale): Localized<Value> {
  const localizePart = (part: unknown): unknown => {
    // `typeof null` is "object", so null needs its own check; without it the `in` test in `isText`
    // would throw.
    if (typeof part !== 'object' || part === null) return part
    if (isText(part)) return part[locale]
    // Without this branch an array would be rebuilt as an object with the keys "0", "1" and so on.
    if (Array.isArray(part)) return part.map(localizePart)
    return Object.fromEntries(
      Object.entries(part).map(([key, entry]) => [key, localizePart(entry)]),
    )
  }
  return localizePart(value) as Localized<Value>
}
