import {createContext, use} from 'react'
import * as reactRuntime from 'react/compiler-runtime'
import {i18n, type Translation} from './i18n'

/** The translation of the current render. Only `useMemoCache` reads it. */
export const TranslationContext = createContext<Translation>(i18n.get())

// React's types don't include this module.
const {c: useReactMemoCache} = reactRuntime as unknown as {c: (size: number) => unknown[]}

const EMPTY_SLOT = Symbol.for('react.memo_cache_sentinel')

/**
 * Clears the cache if it was filled in another language. An extra last slot stores that language's
 * translation.
 */
function clearCacheOnLanguageChange(cache: unknown[], size: number): unknown[] {
  const translation = i18n.get()
  if (cache[size] !== translation) cache.fill(EMPTY_SLOT, 0, size)
  cache[size] = translation
  return cache
}

/**
 * Replaces the React Compiler's `useMemoCache` in components and hooks that may read texts. The compiler
 * treats texts from copy tables as constants, so it would keep those of the first language. This version
 * rerenders the component and clears its cache when the language changes. babel.config.js replaces React's
 * module with this one.
 */
function useMemoCache(size: number): unknown[] {
  use(TranslationContext)
  return clearCacheOnLanguageChange(useReactMemoCache(size + 1), size)
}

export {useMemoCache as c}
