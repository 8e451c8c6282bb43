import {createContext, use, useCallback} from 'react'
import type {TutorialAction} from './tutorial/tutorialActions'

/**
 * A separate context with a stable function, so that completing a step doesn't rerender the screens that
 * use it.
 */
export const CompleteTutorialActionContext = createContext<(action: TutorialAction) => void>(
  () => {},
)

/** Returns a function that completes the tutorial steps for an action. */
export const useCompleteTutorialAction = () => use(CompleteTutorialActionContext)

/** Returns `save`, extended to complete the tutorial steps for `action` after it succeeds. */
export function useSaveWithTutorialAction<Args extends unknown[], Result>(
  action: TutorialAction,
  save: (...args: Args) => Promise<Result>,
): (...args: Args) => Promise<Result> {
  const completeAction = useCompleteTutorialAction()
  return useCallback(
    async (...args) => {
      const result = await save(...args)
      completeAction(action)
      return result
    },
    [action, save, completeAction],
  )
}
