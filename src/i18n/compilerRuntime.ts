import {createContext, use} from 'react'
import * as reactRuntime from 'react/compiler-runtime'
import {i18n, type Translation} from './i18n'

/** The translation that is drawn; only the cache below reads it. */
export const TranslationContext = createContext<Translation>(i18n.get())

// React's types leave this module out.
const {c: useReactMemory} = reactRuntime as unknown as {c: (size: number) => unknown[]}

const EMPTY = Symbol.for('react.memo_cache_sentinel')

/** Empties the slots that were filled in another language. One slot more than asked for tells which. */
function clearCacheOnLanguageChange(memory: unknown[], size: number): unknown[] {
  const translation = i18n.get()
  if (memory[size] !== translation) memory.fill(EMPTY, 0, size)
  memory[size] = translation
  return memory
}

/**
 * The memory that the React Compiler gives a component or a hook, where it may read texts.
 *
 * To the compiler a text read from a copy table is a constant, so it would keep the first language
 * it saw. Here a change of the language redraws the component with its memory emptied. The build puts
 * this module in the place of React's own; see babel.config.js.
 */
function useMemoCache(size: number): unknown[] {
  use(TranslationContext)
  return clearCacheOnLanguageChange(useReactMemory(size + 1), size)
}

export {useMemoCache as c}
