import {synchronousStore} from '@/platform/keyValue'
import {type AppLocale, isSupportedAppLocale} from './locale'

/** Languages chosen in the settings, stored for each account on this device. */
const keyOf = (userId: string) => `tandeo.language.${userId}`

/** If storage fails, the app uses the device's language. */
function ignoreStorageErrors<Result>(step: () => Result): Result | null {
  try {
    return step()
  } catch {
    return null
  }
}

/**
 * Returns the language that the account has chosen, or null if it has chosen none since the device's
 * language last changed.
 */
export function getChosenLanguage(userId: string, deviceLanguage: AppLocale): AppLocale | null {
  const stored = ignoreStorageErrors(() => synchronousStore.getItem(keyOf(userId)))
  const [language, chosenOver] = stored?.split(' over ') ?? []
  if (chosenOver === deviceLanguage && isSupportedAppLocale(language)) return language
  // Removed, so that the old choice doesn't apply again when the device's language is changed back.
  if (stored) ignoreStorageErrors(() => synchronousStore.removeItem(keyOf(userId)))
  return null
}

export const saveChosenLanguage = (
  userId: string,
  language: string,
  deviceLanguage: AppLocale,
): void =>
  void ignoreStorageErrors(() =>
    synchronousStore.setItem(keyOf(userId), `${language} over ${deviceLanguage}`),
  )
