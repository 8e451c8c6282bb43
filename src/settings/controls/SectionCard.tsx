/*
 * Draws a card with a title above the caller's children, all in one padded column with equal gaps.
 * The title is a level 2 header, so screen readers can jump between cards.
 */
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {type CardShadow, radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SectionCardProps {
  title: string
  children: ReactNode
  testID?: string
}

/** Card for panels that contain text and buttons instead of rows. */
export function SectionCard({title, children, testID}: SectionCardProps) {
  const styles = useThemedStyles(cardStyles)
  return (
    <View testID={testID} style={styles.card}>
      <Text accessibilityRole="header" aria-level={2} style={styles.title}>
        {title}
      </Text>
      {children}
    </View>
  )
}

/**
 * `shadow` is spread last, so a key it shares with the card would win. The card doesn't hide
 * overflow, because that could clip the shadow.
 */
const cardStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    card: {
      padding: 16,
      gap: 12,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.lg,
      backgroundColor: colors.surface,
      ...shadow,
    },
    title: {fontSize: 17, lineHeight: 22, fontWeight: '600', color: colors.ink},
  })
