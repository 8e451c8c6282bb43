import {synchronousStore} from '@/platform/keyValue'
import {type AppLocale, isSupportedAppLocale} from './locale'

/** Languages chosen in the settings, stored for each account on this device. */
const keyOf = (userId: string) => `tandeo.language.${userId}`

/** Without storage, the app starts in the device's language. */
function attempt<Result>(step: () => Result): Result | null {
  try {
    return step()
  } catch {
    return null
  }
}

/** Returns the account's language, or null where none was chosen since the device's own last changed. */
export function getChosenLanguage(userId: string, deviceLanguage: AppLocale): AppLocale | null {
  const stored = attempt(() => synchronousStore.getItem(keyOf(userId)))
  const [language, chosenOver] = stored?.split(' over ') ?? []
  if (chosenOver === deviceLanguage && isSupportedAppLocale(language)) return language
  // Removed, so that the choice doesn't return together with the previous device language.
  if (stored) attempt(() => synchronousStore.removeItem(keyOf(userId)))
  return null
}

export const saveChosenLanguage = (
  userId: string,
  language: string,
  deviceLanguage: AppLocale,
): void =>
  void attempt(() => synchronousStore.setItem(keyOf(userId), `${language} over ${deviceLanguage}`))
