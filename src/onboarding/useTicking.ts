import {createContext, use, useCallback} from 'react'
import type {Deed} from './tutorial/deeds'

/** Stays the same function, so that a tick draws none of the screens that may cause one. */
export const TickContext = createContext<(deed: Deed) => void>(() => {})

/** For what was done in a callback: ticks the tutorial's step that asks for it. */
export const useTickDeed = () => use(TickContext)

/** `save`, which also ticks the tutorial's step that asks for it once it has succeeded. */
export function useTicking<Given extends unknown[], Saved>(
  deed: Deed,
  save: (...given: Given) => Promise<Saved>,
): (...given: Given) => Promise<Saved> {
  const tick = useTickDeed()
  return useCallback(
    async (...given) => {
      const saved = await save(...given)
      tick(deed)
      return saved
    },
    [deed, save, tick],
  )
}
