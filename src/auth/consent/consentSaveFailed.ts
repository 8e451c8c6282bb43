/** Apart from the other texts about consent, which are long and come with the sheets that show them. */
export const CONSENT_SAVE_FAILED = {
  ru: 'Не удалось сохранить ваш выбор. Попробуйте ещё раз.',
  en: 'We could not save your choice. Please try again.',
  es: 'No se pudo guardar tu elección. Inténtalo de nuevo.',
}
