import {localizedCopy} from '@/i18n/localizedCopy'

export const organizeCopy = localizedCopy({
  ru: {
    notSent:
      'Последние изменения ещё не дошли до сервера. Проверьте подключение и попробуйте ещё раз.',
    changedMeanwhile:
      'Пока ИИ работал, текст изменился, поэтому заметка осталась как была. Попробуйте ещё раз.',
  },
  en: {
    notSent:
      'The latest changes have not reached the server yet. Check the connection and try again.',
    changedMeanwhile:
      'The text changed while AI was working, so the note was left as it is. Try again.',
  },
  es: {
    notSent:
      'Los últimos cambios aún no han llegado al servidor. Comprueba la conexión e inténtalo de nuevo.',
    changedMeanwhile:
      'El texto cambió mientras la IA trabajaba, así que la nota se ha quedado como estaba. Inténtalo de nuevo.',
  },
})
