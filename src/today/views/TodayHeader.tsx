import ChevronRight from 'lucide-react-native/icons/chevron-right'
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {Button} from '@/ui/kit/Button'
import {UnderlinedTitle} from '@/ui/kit/UnderlinedTitle'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import type {TodayMode} from '../useTodayScreen'

interface TodayHeaderProps {
  dateLabel: string
  weekdayLabel: string
  mode: TodayMode
  onToggleMode: () => void
}

/** Up to this window width the date is in a line below the title. */
const COMPACT_WIDTH = 350
/** Up to this window width the title is smaller, to leave room for the date. */
const NARROW_WIDTH = 385

export function TodayHeader({dateLabel, weekdayLabel, mode, onToggleMode}: TodayHeaderProps) {
  const themed = useThemedStyles(headerStyles)
  const {t} = useTranslation()
  const {width} = useWindowDimensions()
  const isLarge = useLargeText()
  const isCompact = width <= COMPACT_WIDTH || isLarge
  const isToday = mode === 'today'
  const date = {accessible: true, 'aria-label': `${weekdayLabel}, ${dateLabel}`} as const
  return (
    <View>
      <View style={styles.line}>
        <UnderlinedTitle size={width <= NARROW_WIDTH ? 42 : undefined}>
          {t(isToday ? 'today.title' : 'today.upcoming')}
        </UnderlinedTitle>
        {isToday && !isCompact && (
          <View {...date} style={styles.date}>
            <Text numberOfLines={1} style={themed.day}>
              {dateLabel}
            </Text>
            <Text numberOfLines={1} style={themed.weekday}>
              {weekdayLabel}
            </Text>
          </View>
        )}
        <ModeSwitch isToday={isToday} onPress={onToggleMode} />
      </View>
      {isToday && isCompact && (
        <Text {...date} numberOfLines={1} style={themed.compactDate}>
          {`${dateLabel} · ${weekdayLabel}`}
        </Text>
      )}
    </View>
  )
}

function ModeSwitch({isToday, onPress}: {isToday: boolean; onPress: () => void}) {
  const {ink: dark, selectedInk} = useColors()
  const {t} = useTranslation()
  const ink = isToday ? dark : selectedInk
  return (
    <Button
      tone={isToday ? 'soft' : 'filled'}
      label={t(isToday ? 'today.upcoming' : 'today.title')}
      ink={ink}
      hitSlop={6}
      onPress={onPress}
      style={[styles.switch, !isToday && styles.borderless]}
      labelStyle={styles.switchLabel}
    >
      <ChevronRight size={15} color={ink} />
    </Button>
  )
}

const styles = StyleSheet.create({
  line: {
    minHeight: 62,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
  },
  // Shrinks before the title does.
  date: {flexShrink: 10, minWidth: 0, alignItems: 'center'},
  switch: {
    flexShrink: 0,
    minHeight: 34,
    paddingLeft: 11,
    paddingRight: 6,
    borderRadius: 17,
    gap: 2,
  },
  borderless: {paddingLeft: 12, paddingRight: 7},
  switchLabel: {fontSize: 12},
})

const headerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    day: {
      fontSize: 12,
      lineHeight: 16,
      fontWeight: '600',
      textTransform: 'capitalize',
      color: colors.ink,
    },
    weekday: {
      fontSize: 10,
      lineHeight: 14,
      letterSpacing: 0.4,
      textTransform: 'uppercase',
      color: colors.muted,
    },
    compactDate: {
      marginBottom: 4,
      fontSize: 13,
      lineHeight: 18,
      textTransform: 'capitalize',
      color: colors.muted,
    },
  })
