import {StyleSheet} from 'react-native'
import {radii, type ThemePalette} from './theme/palettes'

/** Styles of the AI's questions with their options and fields. */
export const aiQuestionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    block: {
      padding: 14,
      gap: 10,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    badge: {
      width: 22,
      height: 22,
      borderRadius: 11,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amberSoft,
    },
    number: {fontSize: 12, fontWeight: '600', color: colors.amber},
    question: {
      fontSize: 15,
      lineHeight: 21,
      fontWeight: '600',
      color: colors.ink,
    },
    skip: {fontSize: 13, lineHeight: 21, fontWeight: '500', color: colors.amber},
    hint: {fontSize: 13, lineHeight: 18, color: colors.muted},
    option: {
      minHeight: 40,
      maxWidth: '100%',
      paddingHorizontal: 13,
      paddingVertical: 8,
      borderRadius: 20,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.background,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
    },
    chosen: {borderColor: colors.amber, backgroundColor: colors.amberSoft},
    optionLabel: {
      flexShrink: 1,
      // Without a minimum width of 0, browsers don't break long words, such as URLs.
      minWidth: 0,
      fontSize: 14,
      lineHeight: 19,
      fontWeight: '500',
      color: colors.ink,
    },
    field: {
      minHeight: 52,
      paddingHorizontal: 13,
      paddingTop: 14,
      paddingBottom: 12,
      borderRadius: 13,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.background,
      fontSize: 15,
      lineHeight: 21,
      textAlignVertical: 'top',
      color: colors.ink,
    },
    error: {fontSize: 13, lineHeight: 18, color: colors.rose},
  })
