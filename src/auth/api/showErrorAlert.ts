import {systemCopy} from '@/i18n/systemCopy'
import {showAlert} from '@/platform/alerts'
import {ApiError, getUserFacingMessage} from './errors'

/**
 * Shows an alert with the error's text for users. An error without one is logged, and the fallback is
 * shown.
 */
export function showErrorAlert(title: string, error: unknown, fallback?: string): void {
  const text = getUserFacingMessage(error, '')
  if (!text) {
    const what = error instanceof ApiError ? `HTTP ${error.status}` : String(error).slice(0, 200)
    console.warn('[failure]', what)
  }
  showAlert(title, text || fallback || systemCopy.push.tryAgain)
}
