import {Pressable, StyleSheet, View} from 'react-native'
import {isSameDay} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {useToday} from '@/i18n/useToday'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {calendarScreenCopy} from '../copy'
import {DatePickerButton} from '../DatePickerButton'
import {EventsLoadingIndicator} from '../EventsLoadingIndicator'
import {getLongDate} from './dayLabels'

interface MobileSelectedDateRowProps {
  selectedDate: Date
  isLoadingEvents: boolean
  datePickerOpen: boolean
  onSelectDate: (day: Date) => void
  onToday: () => void
  onDatePickerOpenChange: (open: boolean) => void
}

/** Shows the selected day, with a date picker and a button to go to today. */
export function MobileSelectedDateRow({
  selectedDate,
  isLoadingEvents,
  datePickerOpen,
  onSelectDate,
  onToday,
  onDatePickerOpenChange,
}: MobileSelectedDateRowProps) {
  const themed = useThemedStyles(rowStyles)
  const {t} = useTranslation()
  const today = useToday()
  return (
    <View style={styles.row}>
      <DatePickerButton
        label={getLongDate(selectedDate)}
        accessibilityLabel={calendarScreenCopy.pickDate}
        selectedDate={selectedDate}
        isOpen={datePickerOpen}
        onOpenChange={onDatePickerOpenChange}
        onSelectDate={onSelectDate}
      />
      {isLoadingEvents && <EventsLoadingIndicator />}
      {!isSameDay(selectedDate, today) && (
        <Pressable
          accessibilityRole="button"
          onPress={onToday}
          style={({pressed}) => [themed.today, pressed && styles.pressed]}
        >
          <Text numberOfLines={1} style={themed.todayLabel}>
            {t('calendar.goToToday')}
          </Text>
        </Pressable>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  row: {
    minHeight: 40,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
  },
  pressed: {opacity: 0.76},
})

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    today: {
      flexShrink: 0,
      height: 40,
      paddingHorizontal: 14,
      borderRadius: radii.round,
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    todayLabel: {fontSize: 14, color: colors.ink},
  })
