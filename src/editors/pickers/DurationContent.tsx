import {type ReactNode, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {PickerOption} from '../PickerOption'
import {
  getTaskDurationParts,
  getTaskDurationTotal,
  isTaskDurationPreset,
  MAX_TASK_DURATION_HOURS,
  TASK_DURATION_PRESETS,
} from './taskDuration'
import {WheelColumn} from './WheelColumn'

interface DurationContentProps {
  /** 0 if no duration is set. */
  minutes: number
  onChange: (minutes: number | null) => void
  onClose: () => void
}

const HOURS = Array.from({length: MAX_TASK_DURATION_HOURS + 1}, (_, hour) => hour)
const MINUTES = Array.from({length: 12}, (_, step) => 5 * step)

/** Selects a task's duration. It is reported only when the user presses "Done". */
export function DurationContent({minutes, onChange, onClose}: DurationContentProps) {
  const themed = useThemedStyles(contentStyles)
  const colors = useColors()
  const [draft, setDraft] = useState(() => getTaskDurationParts(minutes))
  const [shown, setShown] = useState(minutes)
  if (shown !== minutes) {
    setShown(minutes)
    setDraft(getTaskDurationParts(minutes))
  }

  const total = getTaskDurationTotal(draft.hours, draft.minutes)
  const {durationSheet, cancel, done} = taskEditorCopy
  const wheelLabels = {
    incrementAccessibilityLabel: durationSheet.increase,
    decrementAccessibilityLabel: durationSheet.decrease,
  }
  const write = (next: number | null) => {
    onChange(next)
    onClose()
  }

  return (
    <View style={themed.card}>
      <Text accessibilityRole="header" style={themed.title}>
        {durationSheet.title}
      </Text>

      <View style={styles.row}>
        {TASK_DURATION_PRESETS.map(preset => (
          <PickerOption
            key={preset}
            label={durationSheet.preset(preset)}
            chosen={isTaskDurationPreset(total) && preset === total}
            height={36}
            hitSlop={{top: 4, bottom: 4}}
            onPress={() => setDraft(getTaskDurationParts(preset))}
          />
        ))}
      </View>

      <Text style={themed.manual}>{durationSheet.manual}</Text>
      <View style={styles.wheels}>
        <LabelledWheel label={durationSheet.hours}>
          <WheelColumn
            {...wheelLabels}
            accessibilityLabel={`${durationSheet.hours}: ${draft.hours} ${durationSheet.hoursUnit}`}
            values={HOURS}
            selected={draft.hours}
            onChange={hours => setDraft(last => ({...last, hours}))}
          />
        </LabelledWheel>
        <Text style={themed.colon}>:</Text>
        <LabelledWheel label={durationSheet.minutes}>
          <WheelColumn
            {...wheelLabels}
            accessibilityLabel={`${durationSheet.minutes}: ${draft.minutes} ${durationSheet.minutesUnit}`}
            values={MINUTES}
            selected={draft.minutes}
            onChange={next => setDraft(last => ({...last, minutes: next}))}
          />
        </LabelledWheel>
      </View>

      {minutes > 0 && (
        <Button
          {...button}
          tone="plain"
          label={durationSheet.clear}
          onPress={() => write(null)}
          ink={colors.rose}
          style={styles.clear}
        />
      )}
      <View style={styles.row}>
        <Button
          {...button}
          tone="plain"
          label={cancel}
          onPress={onClose}
          ink={colors.ink}
          style={[styles.action, {backgroundColor: colors.cream}]}
        />
        <Button
          {...button}
          label={done}
          disabled={total === 0}
          disabledOpacity={0.48}
          onPress={() => write(total)}
          style={styles.action}
          labelStyle={styles.doneLabel}
        />
      </View>
    </View>
  )
}

function LabelledWheel({label, children}: {label: string; children: ReactNode}) {
  const themed = useThemedStyles(contentStyles)
  return (
    <View style={styles.labelledWheel}>
      <Text aria-hidden style={themed.wheelLabel}>
        {label}
      </Text>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  row: {flexDirection: 'row', flexWrap: 'wrap', gap: 6},
  wheels: {flexDirection: 'row', justifyContent: 'center', gap: 12},
  labelledWheel: {minWidth: 72, alignItems: 'center', gap: 4},
  clear: {minHeight: 36},
  action: {flex: 1, minHeight: 40, paddingHorizontal: 0, borderRadius: 12},
  label: {fontSize: 13, fontWeight: '500'},
  doneLabel: {fontSize: 13},
})

const button = {pressedOpacity: 0.7, labelStyle: styles.label}

const contentStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {...pickerCard(colors), gap: 8},
    title: {paddingHorizontal: 4, fontSize: 15, fontWeight: '600', color: colors.ink},
    manual: {paddingHorizontal: 4, fontSize: 12, fontWeight: '500', color: colors.muted},
    wheelLabel: {fontSize: 11, color: colors.muted},
    // Aligned with the middle rows of the wheels, below their labels.
    colon: {
      alignSelf: 'center',
      paddingTop: 18,
      fontSize: 20,
      fontWeight: '500',
      color: colors.ink,
    },
  })
