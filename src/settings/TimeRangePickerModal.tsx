import {StyleSheet, View} from 'react-native'
import {TimeWheelPickerPopover} from '@/editors/pickers/TimeWheelPickerPopover'
import {ModalWindow} from '@/ui/ModalWindow'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {WindowBackdrop} from '@/ui/WindowBackdrop'
import {settingsCopy} from './copy'
import type {UserSettings} from './userSettings'

export type TimeRangeTarget = 'work' | 'break'

interface TimeRangePickerModalProps {
  settings: UserSettings
  /** The range to change; null while the picker is closed. */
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
    <ModalWindow
      visible
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={onCancel}
    >
      <View style={styles.window}>
        <WindowBackdrop tint="rgba(17, 24, 39, 0.42)" onPress={onCancel} />
        <View
          role="dialog"
          aria-label={target === 'work' ? workTime : breakTime}
          style={styles.panel}
        >
          <TimeWheelPickerPopover start={start} end={end} onCancel={onCancel} onDone={onDone} />
        </View>
      </View>
    </ModalWindow>
  )
}

const pickerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    window: {flex: 1, alignItems: 'center', justifyContent: 'center', padding: 20},
    panel: {
      maxWidth: '100%',
      borderRadius: radii.xl,
      overflow: 'hidden',
      backgroundColor: colors.background,
    },
  })
