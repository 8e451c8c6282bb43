/** What `expo-localization` would say on a device of these settings. */
export const getLocales = () => [{languageCode: 'ru', languageTag: 'ru-RU'}]
export const getCalendars = () => [{timeZone: process.env.TZ}]
export const useLocales = getLocales
