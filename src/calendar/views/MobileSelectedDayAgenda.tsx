import {Pressable, StyleSheet, View} from 'react-native'
import {type CalendarItem, getItemsForDay} from '@/data/calendar/items'
import {AnimatedChevron} from '@/ui/kit/AnimatedChevron'
import {EmptyStateActions} from '@/ui/kit/EmptyStateActions'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {CalendarTimelineCard} from '../cards/CalendarTimelineCard'
import {calendarScreenCopy} from '../copy'
import type {CardHandlers} from '../MobileDayTimeline'
import {getLongDate} from './dayLabels'

interface MobileSelectedDayAgendaProps extends CardHandlers {
  selectedDate: Date
  /** Items of all days, not only the selected one. */
  items: readonly CalendarItem[]
  isOpen: boolean
  onToggleOpen: () => void
  onCreate: () => void
}

const CARD_HEIGHT = 68

/** A collapsible list of the selected day's items, below the month. */
export function MobileSelectedDayAgenda({
  selectedDate,
  items,
  isOpen,
  onToggleOpen,
  onCreate,
  ...handlers
}: MobileSelectedDayAgendaProps) {
  const themed = useThemedStyles(agendaStyles)
  const {muted} = useColors()
  const dayItems = getItemsForDay(items, selectedDate)
  return (
    <View style={styles.agenda}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={`${calendarScreenCopy.showDayEvents}: ${getLongDate(selectedDate)}, ${dayItems.length}`}
        aria-expanded={isOpen}
        hitSlop={{top: 5, bottom: 5}}
        onPress={onToggleOpen}
        style={({pressed}) => [styles.header, pressed && styles.pressed]}
      >
        <TruncatedText numberOfLines={1} style={themed.title}>
          {getLongDate(selectedDate)}
        </TruncatedText>
        <AnimatedChevron
          expanded={isOpen}
          collapsedDeg={0}
          expandedDeg={180}
          size={16}
          color={muted}
        />
        <View style={themed.count}>
          <Text style={themed.countText}>{dayItems.length}</Text>
        </View>
      </Pressable>
      {isOpen && dayItems.length > 0 && (
        <View style={styles.cards}>
          {dayItems.map(item => (
            <CalendarTimelineCard key={item.id} item={item} height={CARD_HEIGHT} {...handlers} />
          ))}
        </View>
      )}
      {isOpen && dayItems.length === 0 && (
        <View style={themed.empty}>
          <Text style={themed.emptyTitle}>{calendarScreenCopy.dayEmptyTitle}</Text>
          <Text style={themed.emptyText}>{calendarScreenCopy.dayEmptyText}</Text>
          <EmptyStateActions
            primary={{label: calendarScreenCopy.newEvent, icon: 'add', onPress: onCreate}}
          />
        </View>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  agenda: {gap: 10},
  header: {minHeight: 34, flexDirection: 'row', alignItems: 'center', gap: 6},
  pressed: {opacity: 0.78},
  cards: {gap: 10},
})

const agendaStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      flexShrink: 1,
      fontSize: 18,
      lineHeight: 24,
      fontWeight: '500',
      textTransform: 'capitalize',
      color: colors.ink,
    },
    count: {
      minWidth: 28,
      height: 28,
      marginLeft: 'auto',
      paddingHorizontal: 6,
      borderRadius: 14,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    countText: {fontSize: 12, fontWeight: '600', color: colors.ink},
    empty: {
      padding: 16,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      alignItems: 'center',
      gap: 8,
    },
    emptyTitle: {fontSize: 15, fontWeight: '600', textAlign: 'center', color: colors.ink},
    emptyText: {
      marginBottom: 4,
      fontSize: 13,
      lineHeight: 18,
      textAlign: 'center',
      color: colors.muted,
    },
  })
