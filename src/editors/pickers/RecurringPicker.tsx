import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {WEEKDAYS} from '@/data/recurrence/zones'
import type {RecurringRule} from '@/data/types'
import {useTranslation} from '@/i18n/i18n'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {DatePickerPopover} from '../datePicker/DatePickerPopover'
import {PickerOption} from '../PickerOption'
import type {RecurrenceMode, SimpleRecurrenceMode} from '../recurrenceUi'
import {PickerRemoveButton, PickerTabs} from './PickerTabs'
import {
  buildRecurringRule,
  formatYearlyDate,
  getRecurrenceMode,
  getRuleWeekdays,
} from './repeatRules'

interface SimpleRecurrenceRange {
  startDate?: Date | null
  endDate?: Date | null
  minimumDate?: Date | null
  onRangeChange: (startDate: Date | null, endDate: Date | null, mode: SimpleRecurrenceMode) => void
}

export interface RecurringPickerContentProps {
  value: RecurringRule | null
  /** Date and time of the task or event, on which every rule starts. */
  eventDate: Date
  /** The recurrence modes to offer. Defaults to all four. */
  availableModes?: readonly RecurrenceMode[]
  /** Set for a simple recurrence, which has a first and a last day. */
  simpleRange?: SimpleRecurrenceRange
  onChange: (rule: RecurringRule | null) => void
  onClose: () => void
}

const TABS = [
  {mode: 'daily', labelKey: 'taskEditor.recurringDaily'},
  {mode: 'weekly', labelKey: 'taskEditor.recurringWeekly'},
  {mode: 'monthly', labelKey: 'taskEditor.recurringMonthly'},
  {mode: 'yearly', labelKey: 'taskEditor.recurringYearly'},
] as const satisfies readonly {mode: RecurrenceMode; labelKey: string}[]

export function RecurringPickerContent({
  value,
  eventDate,
  availableModes,
  simpleRange,
  onChange,
  onClose,
}: RecurringPickerContentProps) {
  const themed = useThemedStyles(pickerStyles)
  const {t} = useTranslation()
  const tabs = TABS.filter(({mode}) => !availableModes || availableModes.includes(mode))
  const valueMode = value && getRecurrenceMode(value)
  const firstTab = (tabs.find(({mode}) => mode === valueMode) ?? tabs[0] ?? TABS[0]).mode
  // Without a rule no tab is selected. With a range one always is, because a range needs a frequency.
  const valueTab = value || simpleRange ? firstTab : null

  const [mode, setMode] = useState<RecurrenceMode | null>(valueTab)
  const [weekdays, setWeekdays] = useState(() => getRuleWeekdays(value))
  const given = [tabs.map(tab => tab.mode).join(), value?.rrule].join(' ')
  const [shown, setShown] = useState(given)
  if (shown !== given) {
    setShown(given)
    setWeekdays(getRuleWeekdays(value))
    // A weekly rule without weekdays is null. Keep its tab open, so that a weekday can be selected.
    if (value || mode !== 'weekly') setMode(valueTab)
  }

  const writeWeek = (days: readonly number[]) =>
    onChange(days.length > 0 ? buildRecurringRule('weekly', eventDate, days) : null)
  const selectTab = (next: RecurrenceMode) => {
    setMode(next)
    if (next === 'weekly') {
      const days = weekdays.length > 0 ? weekdays : [(eventDate.getDay() + 6) % 7]
      setWeekdays(days)
      writeWeek(days)
    } else if (!simpleRange || simpleRange.startDate) onChange(buildRecurringRule(next, eventDate))
  }
  const toggleWeekday = (weekday: number) => {
    const days = WEEKDAYS.flatMap((_, at) =>
      weekdays.includes(at) === (at !== weekday) ? [at] : [],
    )
    setWeekdays(days)
    writeWeek(days)
  }

  const {recurring, weekdaysMin} = taskEditorCopy
  const previews = {
    daily: () => recurring.previewDaily,
    monthly: () => recurring.previewMonthly(eventDate.getDate()),
    yearly: () => recurring.previewYearly(formatYearlyDate(eventDate)),
  }
  return (
    <View style={themed.card}>
      <PickerTabs
        tabs={tabs.map(tab => ({value: tab.mode, label: t(tab.labelKey)}))}
        active={mode}
        onSelect={selectTab}
      />

      {mode === 'weekly' ? (
        <View style={styles.weekdays}>
          {weekdaysMin.map((label, weekday) => (
            <PickerOption
              key={WEEKDAYS[weekday]}
              role="checkbox"
              label={label}
              chosen={weekdays.includes(weekday)}
              height={34}
              hitSlop={{top: 6, bottom: 6}}
              onPress={() => toggleWeekday(weekday)}
            />
          ))}
        </View>
      ) : simpleRange ? (
        <DatePickerPopover
          embedded
          selectionMode="range"
          selectedDate={eventDate}
          startDate={simpleRange.startDate}
          endDate={simpleRange.endDate}
          minimumDate={simpleRange.minimumDate}
          onRangeChange={(start, end) => simpleRange.onRangeChange(start, end, mode ?? 'daily')}
          onClose={onClose}
        />
      ) : (
        mode && <Text style={themed.preview}>{previews[mode]()}</Text>
      )}

      {value && (
        <PickerRemoveButton
          label={recurring.clear}
          onPress={() => {
            setWeekdays([])
            onChange(null)
            onClose()
          }}
        />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  weekdays: {flexDirection: 'row', gap: 4, paddingVertical: 4},
})

const pickerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {...pickerCard(colors), gap: 8},
    preview: {
      paddingHorizontal: 6,
      paddingVertical: 10,
      fontSize: 13,
      lineHeight: 18,
      textAlign: 'center',
      color: colors.muted,
    },
  })
