/*
 * Shows a tab for each kind of reminder the record can have and, below the tabs, either the stored
 * reminder of the active kind with a remove button or the control for adding one. The chosen tab
 * is checked against the record's date on every render, so the active kind is one the record can
 * use. Adding and removing both build a complete new list, which is reported to the parent just
 * before the picker closes. Relative offsets are tested against the time of opening while the user
 * chooses, and against the current time again on saving.
 */
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import type {Reminder} from '@/data/types'
import {startOfDay} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {MINUTE_MS} from '@/i18n/units'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {DatePickerPopover} from '../datePicker/DatePickerPopover'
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
  /** The date to which "before" refers. */
  date?: Date | null
  dateHasTime: boolean
  /** True for a recurring record, whose reminders are stored as offsets only. */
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

/**
 * Adds and removes reminders. There is at most one of each kind; to change it, the user removes it and adds another.
 */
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
  // Fixed for as long as the picker is mounted, so that rerendering doesn't shift the suggested
  // date or the offsets offered as possible.
  const [openedAt] = useState(() => new Date())
  const hasTimedDate = Boolean(date) && dateHasTime
  const [tab, setTab] = useState<ReminderKind>(hasTimedDate ? 'before' : 'after')
  // Kept here because `RelativeReminder` is remounted when its key changes; the unit thus survives
  // a change of tab.
  const [unit, setUnit] = useState<UnitId>('m')
  // Pressing a tab resets its selection, even if the tab is already selected.
  const [resetCount, setResetCount] = useState(0)

  const kind = availableKind(tab, hasTimedDate, relativeOnly)
  // Setting state during rendering makes React render again at once. This can't loop, because
  // `availableKind` returns its own results unchanged.
  if (kind !== tab) setTab(kind)
  const current = value.find(reminder => reminder.kind === kind)

  const write = (reminders: Reminder[]) => {
    onChange(reminders)
    onClose()
  }
  // The absolute tab is left out for a relative-only record, whereas "before" stays visible but
  // disabled without a timed date.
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
          // The count is part of the key of `RelativeReminder`, so raising it mounts a new one.
          setResetCount(resetCount + 1)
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
            // A past choice is ignored and the picker stays open.
            if (choice < new Date()) return
            write(withReminder(value, {kind, remindAt: choice.toISOString()}))
          }}
          onClose={onClose}
        />
      ) : (
        <RelativeReminder
          key={`${kind} ${resetCount}`}
          kind={kind}
          unit={unit}
          onChangeUnit={setUnit}
          isPossible={offset =>
            relativeOnly || targetAfter(openedAt, {kind, offset, date, dateHasTime}) !== null
          }
          onSave={offset => {
            const distance = {kind, offsetMinutes: offset}
            // Only the offset is stored here, so there is no target time to check or save.
            if (relativeOnly) return write(withReminder(value, distance))
            // The target may have passed since the picker was opened. In that case nothing is
            // saved and the picker stays open.
            const target = targetAfter(new Date(), {kind, offset, date, dateHasTime})
            if (!target) return
            write(withReminder(value, {...distance, remindAt: target.toISOString()}))
          }}
        />
      )}
    </View>
  )
}

/**
 * Returns the initial date of an absolute reminder: the record's date, or the next quarter of an hour if that has
 * passed.
 */
function getReminderStart(date: Date | null | undefined, hasTime: boolean, now: Date): Date {
  // A date without a time counts from the start of its day, so today's date has already passed and
  // the next quarter is used.
  if (date && (hasTime ? date : startOfDay(date)) > now) return date
  // 10:07 gives 10:15. The added millisecond makes exactly 10:15 give 10:30, so the result is
  // always later than `now`.
  return new Date(Math.ceil((now.getTime() + 1) / QUARTER_MS) * QUARTER_MS)
}

function availableKind(kind: ReminderKind, hasTimedDate: boolean, relativeOnly: boolean) {
  // The order matters: for a relative-only record without a timed date, "absolute" first becomes
  // "before" and then "after".
  const wanted = kind === 'absolute' && relativeOnly ? 'before' : kind
  return wanted === 'before' && !hasTimedDate ? 'after' : wanted
}

/** Returns when the reminder would fire, or null if that time has passed. */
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
