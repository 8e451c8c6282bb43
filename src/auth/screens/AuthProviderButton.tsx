import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {BrandMark} from '@/ui/marks/BrandMark'
import {Text} from '@/ui/Text'
import {palettes} from '@/ui/theme/palettes'
import type {OAuthProvider} from '../types'

const colors = palettes.light
const LOGO_SIZE = 18

interface AuthProviderButtonProps {
  provider: OAuthProvider
  label: string
  /** Shows only the provider's logo. The label is for screen readers. */
  compact: boolean
  loading: boolean
  disabled: boolean
  onPress: () => void
}

export function AuthProviderButton({
  provider,
  label,
  compact,
  loading,
  disabled,
  onPress,
}: AuthProviderButtonProps) {
  const logo = loading ? (
    <ActivityIndicator size="small" color={colors.ink} style={styles.logo} />
  ) : (
    <BrandMark name={provider} size={LOGO_SIZE} />
  )
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      aria-busy={loading}
      disabled={disabled}
      onPress={onPress}
      style={({pressed}) => [
        styles.button,
        compact ? styles.compact : styles.wide,
        {opacity: disabled ? 0.55 : pressed ? 0.8 : 1},
      ]}
    >
      {logo}
      {compact ? null : (
        <>
          <Text numberOfLines={1} style={styles.label}>
            {label}
          </Text>
          <View style={styles.logo} />
        </>
      )}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  button: {
    height: 50,
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: 25,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  compact: {flex: 1, justifyContent: 'center'},
  wide: {paddingHorizontal: 20},
  logo: {width: LOGO_SIZE, height: LOGO_SIZE},
  label: {flex: 1, textAlign: 'center', fontSize: 15, fontWeight: '600', color: colors.ink},
})
