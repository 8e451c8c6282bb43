import {ActivityIndicator} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {useColors} from '@/ui/theme/ThemeProvider'

/** Shown while a day's events load, because the day looks free until then. */
export function EventsLoadingIndicator() {
  const {t} = useTranslation()
  const {muted} = useColors()
  return <ActivityIndicator accessibilityLabel={t('common.loading')} color={muted} />
}
