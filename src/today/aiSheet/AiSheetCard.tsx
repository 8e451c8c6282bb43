import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

interface AiSheetCardProps {
  /** For example an icon or a spinner. */
  picture?: ReactNode
  title: string
  text?: string
  tone?: 'plain' | 'rose'
  children?: ReactNode
}

/** Shows a loading, empty, error or success state with its buttons. */
export function AiSheetCard({picture, title, text, tone = 'plain', children}: AiSheetCardProps) {
  const themed = useThemedStyles(cardStyles)
  return (
    <View aria-live="polite" style={[themed.card, tone === 'rose' && themed.rose]}>
      {picture}
      <View style={styles.words}>
        <Text accessibilityRole="header" style={themed.title}>
          {title}
        </Text>
        {text !== undefined && (
          <Text style={[themed.text, tone === 'rose' && themed.textOnRose]}>{text}</Text>
        )}
      </View>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({words: {gap: 6, alignSelf: 'stretch'}})

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      alignItems: 'center',
      gap: 18,
      paddingHorizontal: 18,
      paddingVertical: 24,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    rose: {borderColor: colors.roseSoft, backgroundColor: colors.roseSoft},
    title: {
      fontSize: 17,
      lineHeight: 23,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    text: {fontSize: 14, lineHeight: 20, textAlign: 'center', color: colors.muted},
    textOnRose: {color: colors.text},
  })
