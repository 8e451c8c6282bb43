import {localizedCopy} from '@/i18n/localizedCopy'

export const recordingCopy = localizedCopy({
  ru: {discardTitle: 'Удалить запись?', discardBody: 'Её ещё нет в заметке.'},
  en: {discardTitle: 'Delete the recording?', discardBody: 'It is not in the note yet.'},
  es: {discardTitle: '¿Eliminar la grabación?', discardBody: 'Todavía no está en la nota.'},
})
