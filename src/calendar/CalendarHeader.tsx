import ChevronLeft from 'lucide-react-native/icons/chevron-left'
import ChevronRight from 'lucide-react-native/icons/chevron-right'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {getRangeLabel} from '@/data/calendar/dates'
import {ListHeader} from '@/ui/listTools/ListHeader'
import {TopActionButton} from '@/ui/listTools/TopActionButton'
import {TruncatedText} from '@/ui/TruncatedText'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {CalendarViewSwitch} from './CalendarViewSwitch'
import {calendarScreenCopy} from './copy'
import {getActiveFilterCount} from './filters'
import {DatePickerButton} from './DatePickerButton'
import {EventsLoadingIndicator} from './EventsLoadingIndicator'
import type {CalendarScreenModel} from './useCalendarScreen'

/** The calendar's title with search and filters, the view switch, and the current period. */
export function CalendarHeader({model}: {model: CalendarScreenModel}) {
  const {state, openPanel, closePanel} = model
  const {view, query, panel} = state
  return (
    <View style={styles.header}>
      <View style={styles.titleRow}>
        <ListHeader
          copy={calendarScreenCopy}
          testID="events"
          search={{
            isOpen: panel === 'search',
            text: query,
            onChangeText: model.setQuery,
            onClose: () => closePanel('search'),
            onClear: () => {
              model.setQuery('')
              closePanel('search')
            },
            onOpenAiSearch: model.openAiSearch,
          }}
          hasFilters={getActiveFilterCount(state.filters) > 0}
          onOpenSearch={() => openPanel('search')}
          onOpenFilters={() => openPanel('filters')}
          gap={8}
          before={
            <TopActionButton
              accessibilityLabel={calendarScreenCopy.bookingLinks}
              icon="link-outline"
              onPress={() => openPanel('bookingLinks')}
            />
          }
        />
      </View>
      <CalendarViewSwitch viewMode={view} onSelectView={model.selectView} />
      {view !== 'day' && <PeriodRow model={model} />}
    </View>
  )
}

/** Shows the current week or month, with buttons for the previous and next one. */
function PeriodRow({model}: {model: CalendarScreenModel}) {
  const themed = useThemedStyles(periodStyles)
  const {ink} = useColors()
  const {view, selectedDate, panel} = model.state
  const label = getRangeLabel({mode: view, selectedDate})
  return (
    <View style={styles.periodRow}>
      {view === 'month' ? (
        <DatePickerButton
          label={label}
          accessibilityLabel={calendarScreenCopy.pickMonth}
          selectedDate={selectedDate}
          isOpen={panel === 'datePicker'}
          onOpenChange={open =>
            open ? model.openPanel('datePicker') : model.closePanel('datePicker')
          }
          onSelectDate={model.selectDate}
        />
      ) : (
        <TruncatedText aria-live="polite" numberOfLines={1} style={themed.week}>
          {label}
        </TruncatedText>
      )}
      {model.records.isLoadingFarDays && <EventsLoadingIndicator />}
      <View style={styles.arrows}>
        <StepButton label={calendarScreenCopy.back} onPress={model.goBack}>
          <ChevronLeft size={18} color={ink} />
        </StepButton>
        <StepButton label={calendarScreenCopy.forward} onPress={model.goForward}>
          <ChevronRight size={18} color={ink} />
        </StepButton>
      </View>
    </View>
  )
}

interface StepButtonProps {
  label: string
  onPress: () => void
  children: ReactNode
}

const StepButton = ({label, onPress, children}: StepButtonProps) => (
  <Pressable
    accessibilityRole="button"
    accessibilityLabel={label}
    hitSlop={4}
    onPress={onPress}
    style={({pressed}) => [styles.arrow, pressed && styles.pressed]}
  >
    {children}
  </Pressable>
)

const styles = StyleSheet.create({
  header: {gap: 8},
  titleRow: {marginBottom: 10, zIndex: 1},
  periodRow: {
    minHeight: 40,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
  },
  arrows: {flexDirection: 'row', gap: 4},
  arrow: {
    width: 36,
    height: 36,
    borderRadius: 18,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: {opacity: 0.72},
})

const periodStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    week: {
      flexShrink: 1,
      fontSize: 16,
      lineHeight: 26,
      fontWeight: '500',
      textTransform: 'capitalize',
      color: colors.ink,
    },
  })
