import {StyleSheet} from 'react-native'
import {palettes, type ThemePalette} from '@/ui/theme/palettes'
import {TASK_COMPLETION_PALETTES, type TaskCompletionPalette} from '@/ui/theme/taskCompletion'
import {useTheme} from '@/ui/theme/ThemeProvider'

const create = (colors: ThemePalette, completion: TaskCompletionPalette) =>
  StyleSheet.create({
    card: {
      minHeight: 56,
      paddingRight: 10,
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    compactCard: {minHeight: 40},
    completedCard: {backgroundColor: completion.card, borderColor: completion.cardBorder},
    main: {flexGrow: 1, flexDirection: 'row', alignItems: 'center', gap: 8},
    largeMain: {flexWrap: 'wrap'},
    strip: {paddingLeft: 14},

    // The touch target covers the row's whole left edge, not only the circle.
    check: {
      alignSelf: 'stretch',
      minWidth: 42,
      borderRadius: 17,
      // Draws the focus ring inside: outside, it would cover the title's first letter.
      outlineOffset: -2,
      alignItems: 'center',
      justifyContent: 'center',
    },
    circle: {
      width: 20,
      height: 20,
      borderRadius: 10,
      borderWidth: 2,
      borderColor: colors.faint,
      alignItems: 'center',
      justifyContent: 'center',
    },
    box: {borderRadius: 6, borderWidth: 1},

    middle: {flex: 1, alignSelf: 'stretch', minWidth: 0, marginLeft: -14},
    // So wide that only the checkbox fits beside it, even on a zoomed page.
    largeMiddle: {flexBasis: '74%'},
    middleOfBadge: {marginRight: 16},
    titleBlock: {
      flexGrow: 1,
      justifyContent: 'center',
      paddingVertical: 8,
      // Space between the text and the focus ring.
      paddingLeft: 6,
      borderRadius: 10,
      gap: 8,
    },
    tightTitleBlock: {gap: 4},
    sync: {marginLeft: 6, marginBottom: 8},
    title: {fontSize: 14, lineHeight: 18, fontWeight: '500', color: colors.ink},
    completedTitle: {
      color: completion.completedTitle,
      textDecorationLine: 'line-through',
      textDecorationColor: completion.titleStrike,
    },
    meta: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      columnGap: 8,
      rowGap: 2,
    },
    metaItem: {flexDirection: 'row', alignItems: 'center', gap: 3},
    repeat: {flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 3},
    metaText: {flexShrink: 1, fontSize: 11, lineHeight: 13, color: colors.muted},

    aside: {maxWidth: 116, paddingVertical: 6, alignItems: 'flex-end', gap: 4},
    wideAside: {maxWidth: 136},
    roomyAside: {maxWidth: '45%'},
    asideOfBadge: {marginRight: 14},
    // With large text, the project and date are below the title and aligned with it.
    largeAside: {
      width: '100%',
      maxWidth: '100%',
      paddingTop: 0,
      paddingLeft: 42,
      alignItems: 'flex-start',
    },
    project: {
      minHeight: 24,
      maxWidth: 112,
      paddingHorizontal: 8,
      borderRadius: 12,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 5,
    },
    roomyProject: {maxWidth: '100%'},
    largeProject: {maxWidth: '100%', paddingVertical: 4},
    projectDot: {width: 4, height: 4, borderRadius: 2},
    projectName: {flexShrink: 1, fontSize: 11, fontWeight: '500'},
    // Wraps the project button above the date if the date needs the whole width.
    dateRow: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      justifyContent: 'flex-end',
    },
    noProject: {
      width: 28,
      height: 28,
      borderRadius: 14,
      alignItems: 'center',
      justifyContent: 'center',
    },
    // Wide enough for “Tomorrow 12:00 PM”. In a larger font, the time wraps below the day.
    date: {
      flexShrink: 1,
      minHeight: 28,
      paddingRight: 2,
      borderRadius: 14,
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignContent: 'center',
      alignItems: 'center',
      justifyContent: 'flex-end',
      columnGap: 3,
    },
    timedDate: {maxWidth: 132},
    overdueDate: {paddingLeft: 6, paddingRight: 6, backgroundColor: colors.roseSoft},
    day: {flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 3},
    dayText: {flexShrink: 1, fontSize: 12},
    time: {fontSize: 12, fontVariant: ['tabular-nums'], color: colors.muted},

    badge: {
      position: 'absolute',
      top: -6,
      right: -6,
      zIndex: 1,
      width: 30,
      height: 30,
      borderRadius: 15,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      alignItems: 'center',
      justifyContent: 'center',
    },
  })

const styles = {
  light: create(palettes.light, TASK_COMPLETION_PALETTES.light),
  dark: create(palettes.dark, TASK_COMPLETION_PALETTES.dark),
}

/** Returns styles that all rows share: creating them for each row would slow down long lists. */
export const useCardStyles = () => styles[useTheme().mode]
