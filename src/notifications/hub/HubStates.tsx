import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface LoadingCardProps {
  text: string
  accessibilityLabel: string
  testID: string
}

export function LoadingCard({text, accessibilityLabel, testID}: LoadingCardProps) {
  const {muted} = useColors()
  const styles = useThemedStyles(stateStyles)
  return (
    <View accessible accessibilityLabel={accessibilityLabel} testID={testID} style={styles.loading}>
      <ActivityIndicator size="small" color={muted} />
      <Text style={styles.text}>{text}</Text>
    </View>
  )
}

interface RetryButtonProps {
  label: string
  accessibilityLabel: string
  testID: string
  onPress: () => void
}

export const RetryButton = (props: RetryButtonProps) => (
  <PrimaryButton small variant="outline" {...props} />
)

const stateStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    loading: {
      minHeight: 96,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 10,
      padding: 16,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    text: {flexShrink: 1, fontSize: 14, lineHeight: 19, color: colors.muted},
  })
