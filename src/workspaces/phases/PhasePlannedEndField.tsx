import Calendar from 'lucide-react-native/icons/calendar'
import Pencil from 'lucide-react-native/icons/pencil'
import X from 'lucide-react-native/icons/x'
import {useState} from 'react'
import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import {DatePickerPopover} from '@/editors/datePicker/DatePickerPopover'
import {getDateTimeLocale} from '@/i18n/locale'
import {useToday} from '@/i18n/useToday'
import {DialogWindow} from '@/ui/DialogWindow'
import {Button} from '@/ui/kit/Button'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {formatPhaseDate, fromPhaseDate, toPhaseDate} from '../phaseSchedule'

interface PhasePlannedEndProps {
  plannedEnd: string | null
  onChange: (plannedEnd: string | null) => void
}

/** Date field for the planned end of a phase. */
export function PhasePlannedEndField({plannedEnd, onChange}: PhasePlannedEndProps) {
  const themed = useThemedStyles(fieldStyles)
  const colors = useColors()
  const [isOpen, setOpen] = useState(false)
  const {plannedCompletion, choosePlannedCompletion} = workspacesCopy.phaseSheet
  const date = formatPhaseDate(plannedEnd, getDateTimeLocale())
  return (
    <View style={styles.field}>
      <Text style={themed.label}>{plannedCompletion}</Text>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={date ? `${plannedCompletion}: ${date}` : plannedCompletion}
        onPress={() => setOpen(true)}
        style={({pressed}) => [themed.button, pressed && styles.pressed]}
      >
        <Calendar size={18} color={colors.muted} />
        <TruncatedText numberOfLines={1} style={[themed.text, !date && {color: colors.faint}]}>
          {date || choosePlannedCompletion}
        </TruncatedText>
        <Pencil size={16} color={colors.muted} />
      </Pressable>
      <PhasePlannedEndPicker
        visible={isOpen}
        plannedEnd={plannedEnd}
        onChange={onChange}
        onClose={() => setOpen(false)}
      />
    </View>
  )
}

interface PhasePlannedEndPickerProps extends PhasePlannedEndProps {
  visible: boolean
  onClose: () => void
}

function PhasePlannedEndPicker({
  visible,
  plannedEnd,
  onChange,
  onClose,
}: PhasePlannedEndPickerProps) {
  const themed = useThemedStyles(fieldStyles)
  const {ink} = useColors()
  const {height} = useWindowDimensions()
  const today = useToday()
  const texts = workspacesCopy.phaseSheet
  return (
    <DialogWindow visible={visible} aria-label={texts.plannedCompletion} onClose={onClose}>
      <View style={[themed.card, {maxHeight: height * 0.92}]}>
        <View style={styles.header}>
          <Text accessibilityRole="header" style={themed.title}>
            {texts.plannedCompletion}
          </Text>
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={texts.done}
            hitSlop={10}
            onPress={onClose}
          >
            <X size={20} color={ink} />
          </Pressable>
        </View>
        <DatePickerPopover
          embedded
          allowSameDateSelection
          selectedDate={fromPhaseDate(plannedEnd) ?? today}
          selectedHasTime={false}
          onSelectDate={date => onChange(toPhaseDate(date))}
          onClose={onClose}
        />
        <View style={styles.actions}>
          <Button
            tone="soft"
            label={texts.clearDate}
            onPress={() => {
              onChange(null)
              onClose()
            }}
            style={styles.action}
          />
          <Button label={texts.done} onPress={onClose} style={styles.action} />
        </View>
      </View>
    </DialogWindow>
  )
}

const styles = StyleSheet.create({
  field: {gap: 7},
  pressed: {opacity: 0.72},
  header: {
    paddingHorizontal: 6,
    paddingBottom: 6,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  actions: {marginTop: 10, flexDirection: 'row', gap: 10},
  action: {flex: 1, minHeight: 44, paddingHorizontal: 8, borderWidth: 0},
})

const fieldStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    label: {fontSize: 13, lineHeight: 18, fontWeight: '600', color: colors.ink},
    button: {
      minHeight: 50,
      paddingHorizontal: 14,
      paddingVertical: 6,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    text: {flex: 1, minWidth: 0, fontSize: 15, color: colors.ink},
    card: {
      width: '100%',
      maxWidth: 340,
      padding: 14,
      borderRadius: 22,
      backgroundColor: colors.surface,
    },
    title: {fontSize: 17, fontWeight: '600', color: colors.ink},
  })
