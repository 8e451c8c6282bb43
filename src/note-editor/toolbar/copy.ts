import {localizedCopy} from '@/i18n/localizedCopy'

/** Shown before closing a note with an unfinished recording or upload. */
export const pendingInsertionCopy = localizedCopy({
  ru: {
    recording: {title: 'Удалить запись?', body: 'Её ещё нет в заметке.', confirm: 'Удалить'},
    file: {title: 'Закрыть без файла?', body: 'Его ещё нет в заметке.', confirm: 'Закрыть'},
  },
  en: {
    recording: {
      title: 'Delete the recording?',
      body: 'It is not in the note yet.',
      confirm: 'Delete',
    },
    file: {
      title: 'Close without the file?',
      body: 'It is not in the note yet.',
      confirm: 'Close',
    },
  },
  es: {
    recording: {
      title: '¿Eliminar la grabación?',
      body: 'Todavía no está en la nota.',
      confirm: 'Eliminar',
    },
    file: {
      title: '¿Cerrar sin el archivo?',
      body: 'Todavía no está en la nota.',
      confirm: 'Cerrar',
    },
  },
})

export type PendingInsertion = 'recording' | 'file'
