import {type ReactNode, useEffect} from 'react'
import {useDeviceLocales} from '@/platform/locales'
import {setPageLanguage} from '@/platform/pageLanguage'
import {TranslationContext} from './compilerRuntime'
import {i18n, useTranslation} from './i18n'
import {resolveAppLocale} from './locale'

/** Sets the texts to the device's language, at the start and whenever that language changes. */
export function I18nProvider({children}: {children: ReactNode}) {
  const deviceLanguage = resolveAppLocale(useDeviceLocales().map(locale => locale.languageCode))
  // Depends on this value alone, so a language chosen in the settings lasts until it changes.
  useEffect(() => i18n.setDeviceLanguage(deviceLanguage), [deviceLanguage])
  const translation = useTranslation()
  useEffect(() => setPageLanguage(translation.resolvedLanguage), [translation])
  return <TranslationContext value={translation}>{children}</TranslationContext>
}
