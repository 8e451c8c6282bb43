import ChevronDown from 'lucide-react-native/icons/chevron-down'
import {useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {Button} from '@/ui/kit/Button'
import {Text, TextInput} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {PickerOption} from '../PickerOption'
import type {RelativeReminderKind} from './reminderRules'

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
export type UnitId = (typeof UNITS)[number]['id']

interface RelativeReminderProps {
  kind: RelativeReminderKind
  /** Stored in the parent, so that it is kept when the tab changes. */
  unit: UnitId
  onChangeUnit: (unit: UnitId) => void
  isPossible: (offset: number) => boolean
  onSave: (offset: number) => void
}

/** Selects how long before or after a reminder fires: a preset or a custom number. */
export function RelativeReminder({
  kind,
  unit,
  onChangeUnit,
  isPossible,
  onSave,
}: RelativeReminderProps) {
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
            // Typing a number deselects the preset, also when the field is cleared again.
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
  })
