import {askToDiscard} from '@/editors/askToDiscard'
import {showAlert} from '@/platform/alerts'
import {workspacesCopy} from '../copy'

/** What is left behind with the sheet: something typed, or a project that the service is making. */
export type UnsavedWorkspaceState = 'typed' | 'creating' | null

/** Asks first where the user would lose something, or think so. */
export function confirmLeaveWorkspaceCreation(work: UnsavedWorkspaceState, leave: () => void) {
  if (work === null) return leave()
  if (work === 'typed') return askToDiscard(leave)
  const {title, body, wait, close} = workspacesCopy.leaveDialog
  showAlert(title, body, [
    {text: wait, style: 'cancel'},
    {text: close, onPress: leave},
  ])
}
