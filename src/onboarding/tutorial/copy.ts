import {localizedCopy} from '@/i18n/localizedCopy'

export const tutorialCopy = localizedCopy({
  ru: {
    tickFailed: 'Не удалось отметить шаг',
    checkConnection: 'Проверьте подключение и попробуйте ещё раз.',
  },
  en: {
    tickFailed: 'Could not mark the step as done',
    checkConnection: 'Check the connection and try again.',
  },
  es: {
    tickFailed: 'No se pudo marcar el paso',
    checkConnection: 'Comprueba la conexión e inténtalo de nuevo.',
  },
})
