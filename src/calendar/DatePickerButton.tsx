import ChevronDown from 'lucide-react-native/icons/chevron-down'
import {type ComponentRef, type RefObject, useEffect, useRef, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {DatePickerPopover} from '@/editors/datePicker/DatePickerPopover'
import {startOfDay} from '@/i18n/dates'
import {CardPopover} from '@/tasks/card/CardPopover'
import {type AnchorRect, measureAnchor} from '@/ui/measureAnchor'
import {pickerCard} from '@/ui/pickerCard'
import {TruncatedText} from '@/ui/TruncatedText'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {calendarScreenCopy} from './copy'

interface PickableDateProps {
  /** The current day or month, as text. */
  label: string
  accessibilityLabel: string
  selectedDate: Date
  isOpen: boolean
  onOpenChange: (open: boolean) => void
  onSelectDate: (day: Date) => void
}

/** Shows the current day or month and opens a date picker. */
export function DatePickerButton({
  label,
  accessibilityLabel,
  selectedDate,
  isOpen,
  onOpenChange,
  onSelectDate,
}: PickableDateProps) {
  const themed = useThemedStyles(dateStyles)
  const {muted} = useColors()
  const button = useRef<ComponentRef<typeof View>>(null)
  return (
    <>
      <Pressable
        ref={button}
        accessibilityRole="button"
        accessibilityLabel={`${accessibilityLabel}: ${label}`}
        aria-expanded={isOpen}
        onPress={() => onOpenChange(!isOpen)}
        style={({pressed}) => [styles.button, pressed && styles.pressed]}
      >
        <TruncatedText aria-live="polite" numberOfLines={1} style={themed.label}>
          {label}
        </TruncatedText>
        <ChevronDown size={16} color={muted} style={styles.chevron} />
      </Pressable>
      {isOpen && (
        <Picker
          title={accessibilityLabel}
          control={button}
          selectedDate={selectedDate}
          onClose={() => onOpenChange(false)}
          onSelectDate={onSelectDate}
        />
      )}
    </>
  )
}

const WIDTH = 320

interface PickerProps extends Pick<PickableDateProps, 'selectedDate' | 'onSelectDate'> {
  title: string
  control: RefObject<ComponentRef<typeof View> | null>
  onClose: () => void
}

function Picker({title, control, selectedDate, onClose, onSelectDate}: PickerProps) {
  const card = useThemedStyles(pickerCard)
  const [measurement, setMeasurement] = useState<{anchor: AnchorRect | null} | null>(null)
  useEffect(() => {
    let isMounted = true
    void measureAnchor(control.current).then(anchor => {
      if (isMounted) setMeasurement({anchor})
    })
    return () => {
      isMounted = false
    }
  }, [control])
  if (!measurement) return null
  return (
    <CardPopover
      anchor={measurement.anchor}
      title={title}
      fallbackSize={{width: WIDTH, height: 400}}
      closeLabel={calendarScreenCopy.closeDatePicker}
      onClose={onClose}
    >
      <View style={[card, styles.picker]}>
        <DatePickerPopover
          embedded
          selectedDate={selectedDate}
          onSelectDate={day => {
            onSelectDate(startOfDay(day))
            onClose()
          }}
          onClose={onClose}
        />
      </View>
    </CardPopover>
  )
}

const styles = StyleSheet.create({
  button: {
    flexShrink: 1,
    minHeight: 40,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  pressed: {opacity: 0.76},
  // Without this, browsers shrink the icon next to a long text.
  chevron: {flexShrink: 0},
  picker: {width: WIDTH},
})

const dateStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    label: {
      flexShrink: 1,
      fontSize: 16,
      lineHeight: 26,
      fontWeight: '500',
      textTransform: 'capitalize',
      color: colors.ink,
    },
  })
