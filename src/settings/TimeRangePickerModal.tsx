import {StyleSheet, View} from 'react-native'
import {TimeWheelPickerPopover} from '@/editors/pickers/TimeWheelPickerPopover'
import {DialogWindow} from '@/ui/DialogWindow'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {settingsCopy} from './copy'
import type {UserSettings} from './userSettings'

export type TimeRangeTarget = 'work' | 'break'

interface TimeRangePickerModalProps {
  settings: UserSettings
  /** The time range to edit, or null while the picker is closed. */
  target: TimeRangeTarget | null
  onCancel: () => void
  onDone: (range: {start: string; end: string}) => void
}

export function TimeRangePickerModal({
  settings,
  target,
  onCancel,
  onDone,
}: TimeRangePickerModalProps) {
  const styles = useThemedStyles(pickerStyles)
  if (target === null) return null
  const {workTimeStart, workTimeEnd, breakTimeStart, breakTimeEnd} = settings
  const [start, end] =
    target === 'work' ? [workTimeStart, workTimeEnd] : [breakTimeStart, breakTimeEnd]
  const {workTime, breakTime} = settingsCopy.schedule
  return (
    <DialogWindow onClose={onCancel}>
      <View
        role="dialog"
        aria-label={target === 'work' ? workTime : breakTime}
        style={styles.panel}
      >
        <TimeWheelPickerPopover start={start} end={end} onCancel={onCancel} onDone={onDone} />
      </View>
    </DialogWindow>
  )
}

const pickerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      maxWidth: '100%',
      borderRadius: radii.xl,
      overflow: 'hidden',
      backgroundColor: colors.background,
    },
  })
