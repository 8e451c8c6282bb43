import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {startOfDay} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {MINUTE_MS} from '@/i18n/units'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {DatePickerPopover} from '../datePicker/DatePickerPopover'
import type {Reminder} from '../types'
import {PickerRemoveButton, PickerTabs} from './PickerTabs'
import {RelativeReminder, type UnitId} from './RelativeReminder'
import {
  formatReminderValue,
  getRelativeTargetDate,
  type ReminderKind,
  withReminder,
} from './reminderRules'

export interface ReminderPickerContentProps {
  value: readonly Reminder[]
  /** What "before" counts back from. */
  date?: Date | null
  dateHasTime: boolean
  /** The item repeats, so that its reminders only hold distances. */
  relativeOnly?: boolean
  onChange: (reminders: Reminder[]) => void
  onClose: () => void
}

const QUARTER_MS = 15 * MINUTE_MS

const TABS = [
  {kind: 'before', labelKey: 'taskEditor.reminderTabBefore'},
  {kind: 'after', labelKey: 'taskEditor.reminderTabAfter'},
  {kind: 'absolute', labelKey: 'taskEditor.reminderTabAbsolute'},
] as const satisfies readonly {kind: ReminderKind; labelKey: string}[]

/** One reminder of each kind; to change one, the user removes it and adds another. */
export function ReminderPickerContent({
  value,
  date,
  dateHasTime,
  relativeOnly = false,
  onChange,
  onClose,
}: ReminderPickerContentProps) {
  const themed = useThemedStyles(pickerStyles)
  const {t} = useTranslation()
  const [openedAt] = useState(() => new Date())
  const hasTimedDate = Boolean(date) && dateHasTime
  const [tab, setTab] = useState<ReminderKind>(hasTimedDate ? 'before' : 'after')
  const [unit, setUnit] = useState<UnitId>('m')
  // Pressing a tab, the chosen one too, begins its choice anew.
  const [attempt, setAttempt] = useState(0)

  const kind = availableKind(tab, hasTimedDate, relativeOnly)
  if (kind !== tab) setTab(kind)
  const current = value.find(reminder => reminder.kind === kind)

  const write = (reminders: Reminder[]) => {
    onChange(reminders)
    onClose()
  }
  const tabs = TABS.filter(option => !relativeOnly || option.kind !== 'absolute').map(option => ({
    value: option.kind,
    label: t(option.labelKey),
    disabled: option.kind === 'before' && !hasTimedDate,
  }))
  return (
    <View style={themed.card}>
      <PickerTabs
        tabs={tabs}
        active={kind}
        onSelect={chosen => {
          setTab(chosen)
          setAttempt(attempt + 1)
        }}
      />

      {current ? (
        <CurrentReminder
          reminder={current}
          onRemove={() => write(value.filter(reminder => reminder.kind !== kind))}
        />
      ) : kind === 'absolute' ? (
        <DatePickerPopover
          embedded
          showTime
          selectedHasTime
          selectedDate={getReminderStart(date, dateHasTime, openedAt)}
          onSelectDate={choice => {
            if (choice < new Date()) return
            write(withReminder(value, {kind, remindAt: choice.toISOString()}))
          }}
          onClose={onClose}
        />
      ) : (
        <RelativeReminder
          key={`${kind} ${attempt}`}
          kind={kind}
          unit={unit}
          onChangeUnit={setUnit}
          isPossible={offset =>
            relativeOnly || targetAfter(openedAt, {kind, offset, date, dateHasTime}) !== null
          }
          onSave={offset => {
            const distance = {kind, offsetMinutes: offset}
            if (relativeOnly) return write(withReminder(value, distance))
            const target = targetAfter(new Date(), {kind, offset, date, dateHasTime})
            if (!target) return
            write(withReminder(value, {...distance, remindAt: target.toISOString()}))
          }}
        />
      )}
    </View>
  )
}

/** The item's own moment, unless that has passed: a reminder lies ahead. */
function getReminderStart(date: Date | null | undefined, hasTime: boolean, now: Date): Date {
  if (date && (hasTime ? date : startOfDay(date)) > now) return date
  return new Date(Math.ceil((now.getTime() + 1) / QUARTER_MS) * QUARTER_MS)
}

function availableKind(kind: ReminderKind, hasTimedDate: boolean, relativeOnly: boolean) {
  const wanted = kind === 'absolute' && relativeOnly ? 'before' : kind
  return wanted === 'before' && !hasTimedDate ? 'after' : wanted
}

/** Null also for a target that has passed by then. */
function targetAfter(
  now: Date,
  reminder: Parameters<typeof getRelativeTargetDate>[0],
): Date | null {
  const target = getRelativeTargetDate(reminder, now)
  return target && target >= now ? target : null
}

function CurrentReminder({reminder, onRemove}: {reminder: Reminder; onRemove: () => void}) {
  const themed = useThemedStyles(pickerStyles)
  const {current, remove} = taskEditorCopy.reminderSheet
  return (
    <>
      <View style={themed.current}>
        <Text style={themed.currentLabel}>{current}</Text>
        <Text style={themed.currentValue}>{formatReminderValue(reminder)}</Text>
      </View>
      <PickerRemoveButton label={remove} onPress={onRemove} />
    </>
  )
}

const pickerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {...pickerCard(colors), gap: 10},
    current: {padding: 12, gap: 4, borderRadius: 12, backgroundColor: colors.cream},
    currentLabel: {fontSize: 11, color: colors.muted},
    currentValue: {fontSize: 15, fontWeight: '500', color: colors.ink},
  })
