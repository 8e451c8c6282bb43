import {createContext, use, useCallback} from 'react'
import type {TutorialAction} from './tutorial/tutorialActions'

/** Stays the same function, so that a tick draws none of the screens that may cause one. */
export const CompleteTutorialActionContext = createContext<(deed: TutorialAction) => void>(() => {})

/** For what was done in a callback: ticks the tutorial's step that asks for it. */
export const useCompleteTutorialAction = () => use(CompleteTutorialActionContext)

/** `save`, which also ticks the tutorial's step that asks for it once it has succeeded. */
export function useSaveWithTutorialAction<Given extends unknown[], Saved>(
  deed: TutorialAction,
  save: (...given: Given) => Promise<Saved>,
): (...given: Given) => Promise<Saved> {
  const tick = useCompleteTutorialAction()
  return useCallback(
    async (...given) => {
      const saved = await save(...given)
      tick(deed)
      return saved
    },
    [deed, save, tick],
  )
}
