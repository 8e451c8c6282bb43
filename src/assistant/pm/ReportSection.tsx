/*
 * Renders a titled card with a list of report rows, whose markers are numbers, check marks or
 * bullets. The heading is either plain or a button that folds the list. Folding is controlled from
 * outside: the section only displays the expanded value and reports presses, so a collapsible
 * section needs a parent that keeps this value and changes it on toggle. Rows are handed to an
 * inner component that is mounted only while the section is expanded.
 */
import Check from 'lucide-react-native/icons/check'
import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {ReportRow} from './assessment'
import {pmCopy} from './copy'

/**
 * If both numbered and checks are set, numbers win. The expanded flag also applies to sections
 * that are not collapsible, and it defaults to true so that those can leave it out.
 */
interface ReportSectionProps {
  title: string
  items: readonly ReportRow[]
  numbered?: boolean
  checks?: boolean
  collapsible?: boolean
  /**
   * The title as used within a sentence, for the label of the button that collapses the section.
   */
  collapseLabel?: string
  expanded?: boolean
  onToggle?: () => void
}

/** A list of the project manager's report, such as risks. */
export function ReportSection({
  title,
  items,
  numbered = false,
  checks = false,
  collapsible = false,
  collapseLabel = title.toLowerCase(),
  expanded = true,
  onToggle,
}: ReportSectionProps) {
  const themed = useThemedStyles(sectionStyles)
  // An empty list removes the whole card, heading included, so callers can pass rows without
  // checking them first. The return has to stay below the hook.
  if (items.length === 0) return null
  // The heading includes the number of rows, which remains visible when the section is collapsed:
  // the title 'Risks' with 3 rows gives 'Risks · 3'.
  const heading = <Text style={themed.heading}>{`${title} · ${items.length}`}</Text>
  // Names what a press will do, not the current state. The same word is shown at the right and
  // used in the spoken label.
  const action = expanded ? pmCopy.collapse : pmCopy.expand
  // Only the plain heading has the header role. The collapsible one is a button instead and tells
  // screen readers by aria-expanded whether its rows are shown.
  return (
    <View style={themed.card}>
      {collapsible ? (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={pmCopy.toggleLabel(action, collapseLabel)}
          aria-expanded={expanded}
          onPress={onToggle}
          style={({pressed}) => [styles.head, pressed && styles.pressed]}
        >
          {heading}
          <Text style={themed.action}>{action}</Text>
        </Pressable>
      ) : (
        <View accessibilityRole="header" style={styles.head}>
          {heading}
        </View>
      )}
      {expanded && <DetailRows items={items} numbered={numbered} checks={checks} />}
    </View>
  )
}

/**
 * The flags are required here because the section has already filled in their defaults.
 */
interface DetailRowsProps {
  items: readonly ReportRow[]
  numbered: boolean
  checks: boolean
}

function DetailRows({items, numbered, checks}: DetailRowsProps) {
  const themed = useThemedStyles(sectionStyles)
  const colors = useColors()
  // The check mark only displays a result: it has no press handler and is marked as disabled for
  // screen readers. It carries the row's title as its label, since it is read as an element of its
  // own. Numbers start at 1, so index 0 shows 1. An empty description becomes false and takes up
  // no line.
  return items.map(({title, description, completed}, index) => (
    // The report's entries have no IDs.
    // oxlint-disable-next-line react/no-array-index-key
    <View key={index} style={themed.row}>
      {numbered ? (
        <View style={themed.number}>
          <Text style={themed.numberText}>{index + 1}</Text>
        </View>
      ) : checks ? (
        <View
          accessible
          role="checkbox"
          aria-checked={completed}
          aria-disabled
          aria-label={title}
          style={[themed.check, completed && themed.checked]}
        >
          {completed && <Check size={14} strokeWidth={3} color={colors.surface} />}
        </View>
      ) : (
        <View style={themed.bullet} />
      )}
      <View style={styles.words}>
        <Text style={themed.title}>{title}</Text>
        {Boolean(description) && <Text style={themed.description}>{description}</Text>}
      </View>
    </View>
  ))
}

/**
 * The words may shrink below their natural width because of minWidth 0, so long texts wrap beside
 * the marker instead of pushing out of the row.
 */
const styles = StyleSheet.create({
  head: {
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 10,
  },
  pressed: {opacity: 0.72},
  words: {flex: 1, minWidth: 0, gap: 2},
})

/**
 * The bullet is placed by hand to match the title: with a line height of 20 and a bullet of 6, a
 * top margin of 7 leaves 7 below, which centres it on the first line. Changing the title's line
 * height means changing this margin too.
 */
const sectionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      paddingHorizontal: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    heading: {flexShrink: 1, fontSize: 12, lineHeight: 16, fontWeight: '600', color: colors.muted},
    action: {fontSize: 12, lineHeight: 16, fontWeight: '500', color: colors.amber},
    row: {
      paddingVertical: 12,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      flexDirection: 'row',
      gap: 10,
    },
    number: {
      width: 24,
      height: 24,
      borderRadius: 12,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amberSoft,
    },
    numberText: {fontSize: 12, fontWeight: '600', color: colors.amber},
    check: {
      width: 24,
      height: 24,
      borderRadius: 12,
      borderWidth: 1.5,
      borderColor: colors.creamStrong,
      alignItems: 'center',
      justifyContent: 'center',
    },
    checked: {borderColor: colors.amber, backgroundColor: colors.amber},
    bullet: {
      width: 6,
      height: 6,
      marginTop: 7,
      marginHorizontal: 3,
      borderRadius: 3,
      backgroundColor: colors.amber,
    },
    title: {fontSize: 14, lineHeight: 20, fontWeight: '600', color: colors.ink},
    description: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
