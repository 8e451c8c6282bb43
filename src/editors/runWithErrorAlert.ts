import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {localizedCopy} from '@/i18n/localizedCopy'

// Every list can fail to save something, so these few texts don't stand among those of the forms.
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

/** Tells the user why something failed; the editor stays open with all that was typed. */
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
