/*
 * Renders one card per activity kind, each with an icon, a number and a label. The numbers come
 * from `countActivity`, which skips entries whose `isCounted` is false, so a card can show fewer
 * than the feed lists. The filter never removes a card; it sets the others to 0 and dims them.
 */
import {StyleSheet, View} from 'react-native'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {recordKindStyles} from '../hub/recordKindStyles'
import {activityCopy} from './copy'
import {type ActivityEntry, type ActivityFilter, type ActivityKind, countActivity} from './entries'

/**
 * Sets the order of the cards. The type doesn't require every kind, so a kind left out here
 * compiles but gets no card.
 */
const KINDS: readonly ActivityKind[] = ['task', 'event', 'note', 'phase']

interface ActivitySummaryProps {
  entries: readonly ActivityEntry[]
  filter: ActivityFilter
  /** False until the entries have been loaded. */
  isKnown: boolean
}

/** Shows the number of activities of each kind among the loaded entries. */
export function ActivitySummary({entries, filter, isKnown}: ActivitySummaryProps) {
  const colors = useColors()
  const styles = useThemedStyles(summaryStyles)
  const isLarge = useLargeText()
  const {stats} = activityCopy
  const labels: Record<ActivityKind, (count: number) => string> = {
    task: stats.tasksDone,
    event: stats.eventsAdded,
    note: stats.notesCreated,
    phase: stats.projectUpdates,
  }
  const counts = countActivity(entries)
  return (
    <View style={styles.row}>
      {KINDS.map(kind => {
        // With the filter "note" and counts of 3 tasks and 2 notes, the note card shows 2 and the
        // task card a dimmed 0.
        const isIncluded = filter === 'all' || filter === kind
        const count = isIncluded ? counts[kind] : 0
        // Only the shown text becomes a dash; the label and the font size still use the number.
        const shownCount = isKnown ? String(count) : '–'
        const Icon = recordKindStyles[kind].icon
        const label = labels[kind](count)
        return (
          <View
            key={kind}
            accessible
            accessibilityLabel={`${shownCount} ${label.replace('\n', ' ')}`}
            style={[styles.card, isLarge && styles.largeCard, !isIncluded && styles.dimmed]}
          >
            <View style={styles.head}>
              <Icon
                size={16}
                strokeWidth={2}
                color={kind === 'task' ? colors.amber : colors.muted}
              />
              <Text style={[styles.count, count > 9 && styles.longCount]}>{shownCount}</Text>
            </View>
            <TruncatedText numberOfLines={2} style={styles.label}>
              {label}
            </TruncatedText>
          </View>
        )
      })}
    </View>
  )
}

/**
 * `largeCard` works because it follows `card` in the style array, so its basis replaces the zero
 * basis of `flex: 1`. Two cards of 40% fit in a row and a third wraps.
 */
const summaryStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginBottom: 12},
    // With large text, there are two cards per row.
    largeCard: {flexBasis: '40%'},
    card: {
      flex: 1,
      minWidth: 0,
      alignItems: 'center',
      gap: 4,
      paddingHorizontal: 2,
      paddingVertical: 10,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    dimmed: {opacity: 0.54},
    head: {flexDirection: 'row', alignItems: 'center', gap: 5, height: 22},
    count: {
      fontSize: 17,
      lineHeight: 22,
      fontWeight: '700',
      fontVariant: ['tabular-nums'],
      color: colors.ink,
    },
    longCount: {fontSize: 15},
    label: {fontSize: 11, lineHeight: 14, textAlign: 'center', color: colors.muted},
  })
