/** A separate file, because the other consent texts are long and loaded lazily with their sheets. */
export const CONSENT_SAVE_FAILED = {
  ru: 'Не удалось сохранить ваш выбор. Попробуйте ещё раз.',
  en: 'We could not save your choice. Please try again.',
  es: 'No se pudo guardar tu elección. Inténtalo de nuevo.',
}
