import {StyleSheet} from 'react-native'
import {type CardShadow, palettes, radii, shadows, type ThemePalette} from '../theme/palettes'

/** Styles shared by all components in this folder, created once per theme. */
export const kitStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    safeArea: {flex: 1, backgroundColor: colors.background},
    screen: {flex: 1},
    screenContent: {paddingHorizontal: 8},
    screenFooter: {height: 96},
    screenHeader: {
      minHeight: 54,
      paddingTop: 6,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      gap: 12,
    },
    screenHeaderText: {flex: 1, minWidth: 0},
    screenTitle: {
      alignSelf: 'flex-start',
      maxWidth: '100%',
      // Space for the last letter of an italic font, which extends beyond its box.
      paddingRight: 8,
      marginRight: -8,
      fontSize: 32,
      lineHeight: 38,
      fontWeight: '600',
      letterSpacing: 0,
      color: colors.ink,
    },
    screenSubtitle: {marginTop: 2, fontSize: 12, fontWeight: '500', color: colors.muted},
    screenAction: {flexDirection: 'row', gap: 8},

    card: {
      backgroundColor: colors.surface,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      padding: 16,
      marginBottom: 12,
      ...shadow,
    },

    iconButton: {
      width: 38,
      height: 38,
      borderRadius: 12,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.cream,
      alignItems: 'center',
      justifyContent: 'center',
    },

    sectionHeader: {
      flexDirection: 'row',
      alignItems: 'flex-end',
      gap: 12,
      marginTop: 6,
      marginBottom: 10,
    },
    sectionHeaderText: {flex: 1},
    sectionTitle: {fontSize: 17, fontWeight: '600', color: colors.ink},
    sectionCaption: {marginTop: 2, fontSize: 12, fontWeight: '500', color: colors.muted},

    segments: {
      flexDirection: 'row',
      gap: 4,
      padding: 4,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.cream,
    },
    segment: {
      flex: 1,
      height: 36,
      paddingHorizontal: 4,
      borderRadius: 11,
      alignItems: 'center',
      justifyContent: 'center',
    },
    segmentActive: {
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.raisedFill,
    },
    segmentLabel: {fontSize: 12, fontWeight: '600', color: colors.muted},
    segmentLabelActive: {color: colors.ink},

    field: {gap: 7, marginBottom: 12},
    fieldLabel: {fontSize: 13, fontWeight: '600', color: colors.ink},
    fieldInput: {
      minHeight: 46,
      paddingHorizontal: 13,
      borderRadius: 13,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      fontSize: 15,
      fontWeight: '500',
      color: colors.ink,
    },
    fieldInputMultiline: {
      minHeight: 116,
      paddingTop: 12,
      lineHeight: 21,
      textAlignVertical: 'top',
    },

    empty: {alignItems: 'center', paddingVertical: 28},
    emptyIcon: {
      width: 48,
      height: 48,
      marginBottom: 12,
      borderRadius: 16,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    emptyTitle: {fontSize: 17, fontWeight: '600', textAlign: 'center', color: colors.ink},
    emptyText: {
      marginTop: 6,
      fontSize: 13,
      lineHeight: 19,
      fontWeight: '500',
      textAlign: 'center',
      color: colors.muted,
    },
    emptyAction: {marginTop: 14, alignSelf: 'stretch', alignItems: 'center'},

    pill: {
      alignSelf: 'flex-start',
      minHeight: 25,
      paddingHorizontal: 9,
      borderRadius: radii.round,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 4,
    },
    pillLabel: {fontSize: 11, fontWeight: '600'},
  })

/** For components that always use the light theme. */
export const uiStyles = kitStyles(palettes.light, shadows.card)
