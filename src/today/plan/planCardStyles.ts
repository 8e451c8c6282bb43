import {StyleSheet} from 'react-native'
import {radii, type ThemePalette} from '@/ui/theme/palettes'

/** Shared by the preview of a draft and the applied plan. */
export const planCardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: 18,
      padding: 16,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    title: {fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    headline: {fontSize: 16, lineHeight: 22, fontWeight: '500', color: colors.ink},
    text: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
