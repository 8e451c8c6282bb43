import {askToDiscard} from '@/editors/askToDiscard'
import {showAlert} from '@/platform/alerts'
import {workspacesCopy} from '../copy'

/**
 * "typed": there is unsaved input; "creating": the service is creating the workspace; null: nothing is lost
 * on closing.
 */
export type UnsavedWorkspaceState = 'typed' | 'creating' | null

/** Calls `leave`, after a confirmation if there is unsaved input or the service is creating the workspace. */
export function confirmLeaveWorkspaceCreation(
  unsavedState: UnsavedWorkspaceState,
  leave: () => void,
) {
  if (unsavedState === null) return leave()
  if (unsavedState === 'typed') return askToDiscard(leave)
  const {title, body, wait, close} = workspacesCopy.leaveDialog
  showAlert(title, body, [
    {text: wait, style: 'cancel'},
    {text: close, onPress: leave},
  ])
}
