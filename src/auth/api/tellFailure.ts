import {systemCopy} from '@/i18n/systemCopy'
import {showAlert} from '@/platform/alerts'
import {ApiError, failureText} from './errors'

/** Says in an alert what went wrong. What has no words for the user goes to the log. */
export function tellFailure(title: string, error: unknown, otherwise?: string): void {
  const text = failureText(error, '')
  if (!text) {
    const what = error instanceof ApiError ? `HTTP ${error.status}` : String(error).slice(0, 200)
    console.warn('[failure]', what)
  }
  showAlert(title, text || otherwise || systemCopy.push.tryAgain)
}
