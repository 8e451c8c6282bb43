/** Stub of `expo-localization`. */
export const getLocales = () => [{languageCode: 'ru', languageTag: 'ru-RU'}]
export const getCalendars = () => [{timeZone: process.env.TZ}]
export const useLocales = getLocales
