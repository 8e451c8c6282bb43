import CircleAlert from 'lucide-react-native/icons/circle-alert'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {bookingCopy} from './copy'

export function BookingCard({title, children}: {title: string; children: ReactNode}) {
  const styles = useThemedStyles(cardStyles)
  return (
    <View style={styles.card}>
      <Text accessibilityRole="header" style={styles.title}>
        {title}
      </Text>
      {children}
    </View>
  )
}

export function InlineError({text, onRetry}: {text: string; onRetry?: () => void}) {
  const styles = useThemedStyles(cardStyles)
  const {rose} = useColors()
  return (
    <View role="alert" style={styles.error}>
      <CircleAlert size={18} color={rose} />
      <Text style={styles.errorText}>{text}</Text>
      {onRetry && (
        <Pressable role="button" hitSlop={12} onPress={onRetry}>
          <Text style={styles.retry}>{bookingCopy.retry}</Text>
        </Pressable>
      )}
    </View>
  )
}

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: 16,
      gap: 14,
      borderRadius: radii.xl,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      overflow: 'hidden',
    },
    title: {fontSize: 19, lineHeight: 25, fontWeight: '600', color: colors.ink},
    error: {
      paddingHorizontal: 12,
      paddingVertical: 10,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
      borderRadius: radii.md,
      backgroundColor: colors.roseSoft,
    },
    errorText: {flex: 1, fontSize: 14, lineHeight: 19, color: colors.text},
    retry: {fontSize: 14, lineHeight: 19, fontWeight: '600', color: colors.rose},
  })
