import {getCopyLanguage} from './i18n'
import type {AppLocale} from './locale'

/**
 * The shape of a copy tree without its wording: every text a plain string, every function with its
 * parameters, every group with its keys.
 */
export type CopyShape<Tree> = Tree extends string
  ? string
  : Tree extends (...parameters: infer Parameters) => infer Result
    ? (...parameters: Parameters) => CopyShape<Result>
    : {readonly [Key in keyof Tree]: CopyShape<Tree[Key]>}

/**
 * One view over a table of texts in every language. Each read of a top-level key gives the entry of
 * the language in force at that moment, so read from the view where the text is drawn; a group or a
 * text that was kept stays in its language.
 *
 * The Russian tree sets the keys: one that is missing, unknown or of another kind in another
 * language doesn't compile, nor does a table that lacks a language of the app.
 */
export function localizedCopy<Tree extends object>(
  table: {ru: Tree} & Record<Exclude<AppLocale, 'ru'>, CopyShape<NoInfer<Tree>>>,
): CopyShape<Tree> {
  const trees = table as Record<AppLocale, Record<string, unknown>>
  const view = {}
  for (const key of Object.keys(table.ru)) {
    Object.defineProperty(view, key, {enumerable: true, get: () => trees[getCopyLanguage()][key]})
  }
  return view as CopyShape<Tree>
}
