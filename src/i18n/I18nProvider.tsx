import {type ReactNode, useEffect} from 'react'
import {useDeviceLocales} from '@/platform/locales'
import {setPageLanguage} from '@/platform/pageLanguage'
import {clearChosenLanguage, getChosenLanguage} from './chosenLanguage'
import {TranslationContext} from './compilerRuntime'
import {i18n, useTranslation} from './i18n'
import {resolveAppLocale} from './locale'

/** Sets the texts to the device's language, at the start and whenever that language changes. */
export function I18nProvider({children}: {children: ReactNode}) {
  const deviceLanguage = resolveAppLocale(useDeviceLocales().map(locale => locale.languageCode))
  // Only a change of the device's language counts: one chosen in the settings stays until then.
  useEffect(() => {
    if (getChosenLanguage(deviceLanguage)) return
    clearChosenLanguage()
    i18n.setLanguage(deviceLanguage)
  }, [deviceLanguage])
  const translation = useTranslation()
  useEffect(() => setPageLanguage(translation.resolvedLanguage), [translation])
  return <TranslationContext value={translation}>{children}</TranslationContext>
}
