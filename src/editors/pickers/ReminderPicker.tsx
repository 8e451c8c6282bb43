import ChevronDown from 'lucide-react-native/icons/chevron-down'
import {useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {startOfDay} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {MINUTE_MS} from '@/i18n/units'
import {Button} from '@/ui/kit/Button'
import {pickerCard} from '@/ui/pickerCard'
import {Text, TextInput} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {DatePickerPopover} from '../datePicker/DatePickerPopover'
import {PickerOption} from '../PickerOption'
import type {Reminder} from '../types'
import {PickerRemoveButton, PickerTabs} from './PickerTabs'
import {
  formatReminderValue,
  getRelativeTargetDate,
  type RelativeReminderKind,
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

const PRESETS = {
  before: [
    {minutes: 5, labelKey: 'taskEditor.reminder5m'},
    {minutes: 15, labelKey: 'taskEditor.reminder15m'},
    {minutes: 30, labelKey: 'taskEditor.reminder30m'},
    {minutes: 60, labelKey: 'taskEditor.reminder1h'},
    {minutes: 120, labelKey: 'taskEditor.reminder2h'},
    {minutes: 1440, labelKey: 'taskEditor.reminder1d'},
  ],
  after: [
    {minutes: 5, labelKey: 'taskEditor.reminder5m'},
    {minutes: 15, labelKey: 'taskEditor.reminder15m'},
    {minutes: 30, labelKey: 'taskEditor.reminder30m'},
    {minutes: 60, labelKey: 'taskEditor.reminder1h'},
    {minutes: 120, labelKey: 'taskEditor.reminder2h'},
    {minutes: 1440, labelKey: 'taskEditor.reminderTomorrow'},
  ],
} as const

const UNITS = [
  {id: 'm', minutes: 1},
  {id: 'h', minutes: 60},
  {id: 'd', minutes: 1440},
] as const
type UnitId = (typeof UNITS)[number]['id']

interface RelativeReminderProps {
  kind: RelativeReminderKind
  /** Outlives a change of the tab. */
  unit: UnitId
  onChangeUnit: (unit: UnitId) => void
  isPossible: (offset: number) => boolean
  onSave: (offset: number) => void
}

function RelativeReminder({kind, unit, onChangeUnit, isPossible, onSave}: RelativeReminderProps) {
  const themed = useThemedStyles(pickerStyles)
  const colors = useColors()
  const {t} = useTranslation()
  const [preset, setPreset] = useState<number | null>(15)
  const [custom, setCustom] = useState('')
  const [unitsOpen, setUnitsOpen] = useState(false)

  const unitMinutes = UNITS.find(({id}) => id === unit)!.minutes
  const offset = custom === '' ? preset : Number(custom) * unitMinutes
  const canSave = offset !== null && Number.isSafeInteger(offset) && isPossible(offset)
  const save = () => {
    if (canSave) onSave(offset)
  }
  const {reminderSheet, units} = taskEditorCopy

  return (
    <>
      <View style={styles.presets}>
        {PRESETS[kind].map(({minutes, labelKey}) => (
          <PickerOption
            key={minutes}
            label={t(labelKey)}
            chosen={minutes === offset && custom === ''}
            width={80}
            height={38}
            onPress={() => {
              setPreset(minutes)
              setCustom('')
            }}
          />
        ))}
      </View>

      <View style={styles.custom}>
        <TextInput
          value={custom}
          onChangeText={text => {
            setCustom(text.replace(/\D/g, ''))
            // An emptied field leaves nothing chosen.
            setPreset(null)
          }}
          onSubmitEditing={save}
          keyboardType="number-pad"
          placeholder={reminderSheet.customTime}
          placeholderTextColor={colors.faint}
          accessibilityLabel={reminderSheet.customTime}
          style={themed.input}
        />
        <Pressable
          accessibilityRole="button"
          aria-expanded={unitsOpen}
          onPress={() => setUnitsOpen(!unitsOpen)}
          style={({pressed}) => [themed.unit, pressed && styles.pressed]}
        >
          <Text numberOfLines={1} style={themed.unitLabel}>
            {units[unit].button}
          </Text>
          <ChevronDown size={14} color={colors.muted} />
        </Pressable>
      </View>
      {unitsOpen && (
        <View accessibilityRole="radiogroup" style={themed.units}>
          {UNITS.map(({id}) => {
            const chosen = id === unit
            return (
              <Pressable
                key={id}
                accessibilityRole="radio"
                aria-checked={chosen}
                onPress={() => {
                  onChangeUnit(id)
                  setUnitsOpen(false)
                }}
                style={({pressed}) => [
                  styles.option,
                  chosen && themed.optionChosen,
                  pressed && styles.pressed,
                ]}
              >
                <Text style={themed.unitLabel}>{units[id].option}</Text>
              </Pressable>
            )
          })}
        </View>
      )}

      <Button
        label={kind === 'before' ? reminderSheet.beforeEvent : reminderSheet.later}
        disabled={!canSave}
        disabledOpacity={0.4}
        pressedOpacity={0.7}
        onPress={save}
        style={styles.save}
        labelStyle={styles.saveLabel}
      />
    </>
  )
}

const styles = StyleSheet.create({
  presets: {flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', rowGap: 8},
  custom: {flexDirection: 'row', gap: 8},
  option: {minHeight: 38, paddingHorizontal: 12, justifyContent: 'center'},
  save: {minHeight: 42, paddingHorizontal: 8, borderRadius: 12},
  saveLabel: {fontSize: 13},
  pressed: {opacity: 0.7},
})

const pickerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {...pickerCard(colors), gap: 10},

    input: {
      flex: 1,
      minWidth: 0,
      height: 40,
      paddingHorizontal: 12,
      paddingVertical: 0,
      borderRadius: 10,
      borderWidth: 1,
      borderColor: colors.border,
      fontSize: 13,
      color: colors.ink,
    },
    unit: {
      width: 80,
      height: 40,
      borderRadius: 10,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 4,
      backgroundColor: colors.cream,
    },
    units: {
      borderRadius: 10,
      borderWidth: 1,
      borderColor: colors.border,
      overflow: 'hidden',
    },
    unitLabel: {fontSize: 13, color: colors.ink},
    optionChosen: {backgroundColor: colors.cream},

    current: {padding: 12, gap: 4, borderRadius: 12, backgroundColor: colors.cream},
    currentLabel: {fontSize: 11, color: colors.muted},
    currentValue: {fontSize: 15, fontWeight: '500', color: colors.ink},
  })
