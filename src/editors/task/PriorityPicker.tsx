import Check from 'lucide-react-native/icons/check'
import {Pressable, StyleSheet, View} from 'react-native'
import type {TaskPriority} from '@/data/types'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {EDITOR_PRIORITIES, getEditorPriority} from './priorities'

interface PriorityPickerProps {
  value: TaskPriority
  onChange: (priority: TaskPriority) => void
}

export function PriorityPicker({value, onChange}: PriorityPickerProps) {
  const card = useThemedStyles(pickerCard)
  const colors = useColors()
  const current = getEditorPriority(value).value
  return (
    <View style={card}>
      {EDITOR_PRIORITIES.map(priority => {
        const selected = priority.value === current
        return (
          <Pressable
            key={priority.value}
            accessibilityRole="button"
            {...selectedButtonProps(selected)}
            onPress={() => onChange(priority.value)}
            style={({pressed}) => [
              styles.row,
              selected && {backgroundColor: colors.cream},
              pressed && styles.pressed,
            ]}
          >
            <View style={[styles.dot, {backgroundColor: priority.color}]} />
            <Text numberOfLines={1} style={[styles.label, {color: colors.ink}]}>
              {taskEditorCopy.priorities[priority.value]}
            </Text>
            {selected && <Check size={16} color={colors.ink} strokeWidth={2.3} />}
          </Pressable>
        )
      })}
    </View>
  )
}

const styles = StyleSheet.create({
  row: {
    minHeight: 44,
    paddingHorizontal: 10,
    borderRadius: 14,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  dot: {width: 12, height: 12, borderRadius: 6},
  label: {flex: 1, fontSize: 14, fontWeight: '500'},
  pressed: {opacity: 0.7},
})
