import {Pressable} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {links} from '@/platform/links'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {getLegalUrl, resolveLegalLocale} from './legal'

export function LegalLink({
  label,
  url,
  testID,
  compact = false,
}: {
  label: string
  /** A URL, or "privacy" for our privacy page in the current language. */
  url: string
  testID?: string
  compact?: boolean
}) {
  const {language} = useTranslation()
  const colors = useColors()
  const address = url === 'privacy' ? getLegalUrl('privacy', resolveLegalLocale(language)) : url
  return (
    <Pressable
      testID={testID}
      accessibilityRole="link"
      accessibilityLabel={label}
      hitSlop={8}
      onPress={() => void links.openUrl(address).catch(() => undefined)}
      style={({pressed}) => [{maxWidth: '100%'}, pressed && {opacity: 0.72}]}
    >
      <Text
        style={{
          fontSize: compact ? 11 : 13,
          fontWeight: '600',
          textDecorationLine: 'underline',
          color: colors.amber,
        }}
      >
        {label}
      </Text>
    </Pressable>
  )
}
