import {synchronousStore} from '@/platform/keyValue'
import {type AppLocale, isSupportedAppLocale} from './locale'

/** Belongs to the device: the sign-in screen speaks it, too. */
const KEY = 'tandeo.language'

/** A device that keeps nothing starts in its own language. */
function attempt<Result>(step: () => Result): Result | null {
  try {
    return step()
  } catch {
    return null
  }
}

/** The language chosen in the settings. It holds for as long as the device's own stays the same. */
export function getChosenLanguage(deviceLanguage: AppLocale): AppLocale | null {
  const [language, chosenOver] = attempt(() => synchronousStore.getItem(KEY))?.split(' over ') ?? []
  return chosenOver === deviceLanguage && isSupportedAppLocale(language) ? language : null
}

export const saveChosenLanguage = (language: string, deviceLanguage: AppLocale): void =>
  void attempt(() => synchronousStore.setItem(KEY, `${language} over ${deviceLanguage}`))

export const clearChosenLanguage = (): void => void attempt(() => synchronousStore.removeItem(KEY))
