import {tellFailure} from '@/auth/api/tellFailure'
import {taskEditorCopy} from './copy'

/** Tells the user why something failed; the editor stays open with all that was typed. */
export async function attempt(
  action: () => Promise<unknown>,
  title: 'saveFailed' | 'deleteFailed',
): Promise<boolean> {
  try {
    await action()
    return true
  } catch (error) {
    const {alerts} = taskEditorCopy
    tellFailure(alerts[title], error, alerts.tryAgain)
    return false
  }
}
