import {ActivityIndicator} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {useColors} from '@/ui/theme/ThemeProvider'

/** Days whose events are still being read look free. */
export function EventsLoadingIndicator() {
  const {t} = useTranslation()
  const {muted} = useColors()
  return <ActivityIndicator accessibilityLabel={t('common.loading')} color={muted} />
}
