import type {LucideIcon} from 'lucide-react-native'
import {Pressable, StyleSheet, View} from 'react-native'
import {AnimatedChevron} from '../kit/AnimatedChevron'
import {TruncatedText} from '../TruncatedText'
import {Text} from '../Text'
import type {ThemePalette} from '../theme/palettes'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'

interface GroupHeadingProps {
  label: string
  /** Secondary text, for example a date. */
  detail?: string
  count?: number
  icon?: LucideIcon
  /** Red, for overdue items. */
  danger?: boolean
  /** Set for the first heading, which needs no margin above. */
  isFirst: boolean
  /** Makes the group collapsible. */
  fold?: {isOpen: boolean; onToggle: () => void}
}

/** Heading of a group in a tab's list. */
export function GroupHeading({
  label,
  detail,
  count,
  icon: Icon,
  danger = false,
  isFirst,
  fold,
}: GroupHeadingProps) {
  const themed = useThemedStyles(headingStyles)
  const {muted, rose} = useColors()
  const name = [label, detail].filter(Boolean).join(', ')
  const accessibleName = count === undefined ? name : `${name}: ${count}`
  const style = [styles.heading, !isFirst && styles.next]
  const content = (
    <>
      {fold && <AnimatedChevron expanded={fold.isOpen} color={muted} size={16} />}
      {Icon && <Icon size={16} color={danger ? rose : muted} />}
      <TruncatedText numberOfLines={1} style={[themed.label, danger && themed.danger]}>
        {label}
      </TruncatedText>
      {detail && (
        <TruncatedText numberOfLines={1} style={themed.detail}>
          {detail}
        </TruncatedText>
      )}
      {count !== undefined && (
        <View style={[themed.count, danger && themed.dangerCount]}>
          <Text style={[themed.countText, danger && themed.danger]}>{count}</Text>
        </View>
      )}
    </>
  )
  if (!fold) {
    return (
      <View
        accessible
        accessibilityRole="header"
        aria-level={2}
        aria-label={accessibleName}
        style={style}
      >
        {content}
      </View>
    )
  }
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={accessibleName}
      aria-expanded={fold.isOpen}
      onPress={fold.onToggle}
      style={style}
    >
      {content}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  heading: {minHeight: 28, marginBottom: 8, flexDirection: 'row', alignItems: 'center', gap: 6},
  next: {marginTop: 10},
})

const headingStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    label: {flexShrink: 1, fontSize: 15, fontWeight: '600', color: colors.ink},
    detail: {flexShrink: 1, fontSize: 13, textTransform: 'capitalize', color: colors.muted},
    danger: {color: colors.rose},
    count: {
      minWidth: 20,
      height: 18,
      paddingHorizontal: 6,
      borderRadius: 9,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    dangerCount: {backgroundColor: colors.roseSoft},
    countText: {fontSize: 11, fontWeight: '600', color: colors.muted},
  })
