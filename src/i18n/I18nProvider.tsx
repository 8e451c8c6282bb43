import {type ReactNode, useEffect} from 'react'
import {useDeviceLocales} from '@/platform/locales'
import {setPageLanguage} from '@/platform/pageLanguage'
import {TranslationContext} from './compilerRuntime'
import {i18n, useTranslation} from './i18n'
import {resolveAppLocale} from './locale'

/** Sets the app's language to the device's, at startup and whenever the device's language changes. */
export function I18nProvider({children}: {children: ReactNode}) {
  const deviceLanguage = resolveAppLocale(useDeviceLocales().map(locale => locale.languageCode))
  // Depends only on the device's language, so a language chosen in the settings stays until that changes.
  useEffect(() => i18n.setDeviceLanguage(deviceLanguage), [deviceLanguage])
  const translation = useTranslation()
  useEffect(() => setPageLanguage(translation.resolvedLanguage), [translation])
  return <TranslationContext value={translation}>{children}</TranslationContext>
}
