import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {localizedCopy} from '@/i18n/localizedCopy'

// Separate from the forms' texts, because lists that need only these would load all of them.
const copy = localizedCopy({
  ru: {
    saveFailed: 'Не удалось сохранить',
    deleteFailed: 'Не удалось удалить',
    tryAgain: 'Попробуйте ещё раз.',
  },
  en: {saveFailed: 'Could not save', deleteFailed: 'Could not delete', tryAgain: 'Try again.'},
  es: {
    saveFailed: 'No se pudo guardar',
    deleteFailed: 'No se pudo eliminar',
    tryAgain: 'Inténtalo de nuevo.',
  },
})

/** Runs the action and returns whether it succeeded. A failure is shown in an alert, and the editor stays open. */
export async function runWithErrorAlert(
  action: () => Promise<unknown>,
  title: 'saveFailed' | 'deleteFailed',
): Promise<boolean> {
  try {
    await action()
    return true
  } catch (error) {
    showErrorAlert(copy[title], error, copy.tryAgain)
    return false
  }
}
