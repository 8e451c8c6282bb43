import {StyleSheet} from 'react-native'
import {radii, type ThemePalette} from '@/ui/theme/palettes'

/** Styles shared by both consent prompts and the onboarding page. */
export const consentStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    column: {width: '100%', maxWidth: 520, alignSelf: 'center', alignItems: 'center', gap: 12},
    icon: {width: 64, height: 64, alignItems: 'center', justifyContent: 'center'},
    title: {
      fontSize: 21,
      lineHeight: 27,
      fontWeight: '700',
      textAlign: 'center',
      color: colors.ink,
    },
    body: {fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.text},
    card: {
      width: '100%',
      padding: 14,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.lg,
      backgroundColor: colors.surface,
    },
    detail: {fontSize: 13, lineHeight: 18, color: colors.text},
    footnote: {fontSize: 12, lineHeight: 17, color: colors.muted},
    links: {flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', columnGap: 20},
    error: {fontSize: 14, lineHeight: 19, textAlign: 'center', color: colors.rose},
  })
