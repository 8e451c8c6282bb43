import {i18n} from './i18n'
import type {AppLocale} from './locale'

/**
 * The type of a copy table's language without its wording: strings, functions with their parameters, and
 * groups with their keys.
 */
export type CopyShape<Tree> = Tree extends string
  ? string
  : Tree extends (...parameters: infer Parameters) => infer Result
    ? (...parameters: Parameters) => CopyShape<Result>
    : {readonly [Key in keyof Tree]: CopyShape<Tree[Key]>}

/**
 * Returns an object whose top-level keys are read in the current language. Read it during rendering: a
 * stored group or text keeps its language. The Russian texts define the keys. Missing, extra or differently
 * typed keys in another language are type errors.
 */
export function localizedCopy<Tree extends object>(
  table: {ru: Tree} & Record<Exclude<AppLocale, 'ru'>, CopyShape<NoInfer<Tree>>>,
): CopyShape<Tree> {
  const trees = table as Record<AppLocale, Record<string, unknown>>
  const view = {}
  for (const key of Object.keys(table.ru)) {
    Object.defineProperty(view, key, {
      enumerable: true,
      get: () => trees[i18n.resolvedLanguage][key],
    })
  }
  return view as CopyShape<Tree>
}
