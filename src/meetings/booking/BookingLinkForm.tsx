import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AccentButton, BOOKING_ACCENT} from './AccentButton'
import {BOOKING_LINK_DURATIONS, BOOKING_LINK_MODES, BOOKING_LINK_TYPES} from './api'
import {bookingCopy} from './copy'
import type {BookingLinksModel} from './useBookingLinks'

interface BookingLinkFormProps {
  model: BookingLinksModel
  onCreate: () => void
}

export function BookingLinkForm({model, onCreate}: BookingLinkFormProps) {
  const styles = useThemedStyles(formStyles)
  const {faint} = useColors()
  const {form, edit, isCreating} = model
  return (
    <View style={styles.card}>
      <Text accessibilityRole="header" style={styles.heading}>
        {bookingCopy.newLink}
      </Text>
      <BottomSheetTextInput
        accessibilityLabel={bookingCopy.titleLabel}
        value={form.title}
        onChangeText={title => edit({title})}
        placeholder={bookingCopy.titlePlaceholder}
        placeholderTextColor={faint}
        maxLength={120}
        style={styles.field}
      />
      <BottomSheetTextInput
        accessibilityLabel={bookingCopy.descriptionPlaceholder}
        multiline
        value={form.description}
        onChangeText={description => edit({description})}
        placeholder={bookingCopy.descriptionPlaceholder}
        placeholderTextColor={faint}
        maxLength={500}
        style={[styles.field, styles.description, AUTO_GROW_INPUT_STYLE]}
      />
      <ChoiceRow label={bookingCopy.type}>
        {BOOKING_LINK_TYPES.map(type => (
          <ChoicePill
            key={type}
            label={bookingCopy.types[type]}
            selected={form.type === type}
            onPress={() => edit({type})}
          />
        ))}
      </ChoiceRow>
      <ChoiceRow label={bookingCopy.mode}>
        {BOOKING_LINK_MODES.map(mode => (
          <ChoicePill
            key={mode}
            label={bookingCopy.modes[mode]}
            selected={form.mode === mode}
            onPress={() => edit({mode})}
          />
        ))}
      </ChoiceRow>
      <ChoiceRow label={bookingCopy.duration}>
        {BOOKING_LINK_DURATIONS.map(duration => (
          <ChoicePill
            key={duration}
            label={bookingCopy.minutes(duration)}
            selected={form.duration === duration}
            onPress={() => edit({duration})}
          />
        ))}
      </ChoiceRow>
      <AccentButton label={bookingCopy.createLink} loading={isCreating} onPress={onCreate} />
    </View>
  )
}

function ChoiceRow({label, children}: {label: string; children: ReactNode}) {
  const styles = useThemedStyles(formStyles)
  return (
    <View role="radiogroup" aria-label={label} style={styles.choice}>
      <Text style={styles.label}>{label}</Text>
      <View style={styles.pills}>{children}</View>
    </View>
  )
}

interface ChoicePillProps {
  label: string
  selected: boolean
  onPress: () => void
}

function ChoicePill({label, selected, onPress}: ChoicePillProps) {
  const styles = useThemedStyles(formStyles)
  return (
    <Pressable
      role="radio"
      aria-checked={selected}
      hitSlop={{top: 4, bottom: 4}}
      onPress={onPress}
      style={({pressed}) => [styles.pill, selected && styles.selected, pressed && styles.pressed]}
    >
      <Text style={[styles.pillLabel, selected && styles.selectedLabel]}>{label}</Text>
    </Pressable>
  )
}

const formStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: 16,
      gap: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    heading: {fontSize: 17, lineHeight: 22, fontWeight: '600', color: colors.ink},
    field: {
      minHeight: 46,
      paddingHorizontal: 13,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.background,
      fontSize: 15,
      color: colors.ink,
    },
    description: {
      minHeight: 72,
      paddingTop: 12,
      paddingBottom: 12,
      lineHeight: 21,
      textAlignVertical: 'top',
    },
    choice: {gap: 8},
    label: {fontSize: 13, lineHeight: 18, fontWeight: '500', color: colors.muted},
    // A small gap, so that four durations fit on one line of a narrow phone.
    pills: {flexDirection: 'row', flexWrap: 'wrap', gap: 5},
    pill: {
      minHeight: 36,
      paddingHorizontal: 10,
      justifyContent: 'center',
      borderRadius: radii.round,
      borderWidth: 1,
      borderColor: colors.border,
    },
    selected: {borderColor: BOOKING_ACCENT, backgroundColor: colors.amberSoft},
    pressed: {opacity: 0.72},
    pillLabel: {fontSize: 14, lineHeight: 19, color: colors.text},
    selectedLabel: {fontWeight: '500', color: colors.amber},
  })
