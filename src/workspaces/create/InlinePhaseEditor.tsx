/*
 * Edits the fields of a phase that isn't in the draft yet. The form is fully controlled: each
 * input sends only its changed field up through onChange, and the new values come back as props.
 * Nothing is stored here, so the parent decides what saving and cancelling do to the form. The
 * save button follows the shared validity check for phase forms.
 */
import X from 'lucide-react-native/icons/x'
import {Pressable, StyleSheet, View} from 'react-native'
import {PhaseType} from '@/data/types'
import {padToTwoDigits} from '@/i18n/units'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {isPhaseFormValid, type PhaseForm, parseAmount} from '../phases/phaseForm'
import {PhasePlannedEndField} from '../phases/PhasePlannedEndField'

/**
 * The parent owns the form values and must merge each partial change into them.
 */
interface InlinePhaseEditorProps {
  /** Index that the new phase will have. */
  index: number
  form: PhaseForm
  /**
   * Receives only the changed fields, for example {unit} after a tap on a unit; replacing the
   * whole form with it would lose the rest.
   */
  onChange: (next: Partial<PhaseForm>) => void
  onCancel: () => void
  /**
   * Reached only through the save button, which is disabled while the form is invalid.
   */
  onSave: () => void
}

/** Form for a new phase, shown inline below the existing ones. */
export function InlinePhaseEditor({
  index,
  form,
  onChange: change,
  onCancel,
  onSave,
}: InlinePhaseEditorProps) {
  const themed = useThemedStyles(editorStyles)
  // Needed besides the themed styles because placeholder and icon colours are passed as props, not
  // as styles.
  const colors = useColors()
  const {inlineNamePlaceholder, inlineResultPlaceholder, duration, save, close} =
    workspacesCopy.phaseSheet
  // Recomputed from the form on each render, so the button's look and its disabled state change
  // together with the input.
  const canSave = isPhaseFormValid(form)
  // The typed duration passes through parseAmount before it reaches the form, so the field shows
  // the parsed value and not the raw text. Its placeholder is the phase number: index 2 shows 3,
  // but that is only a hint and isn't saved. The unit buttons come from the PhaseType values, so a
  // new value gets a button by itself. They show just the first letter, which is why the full unit
  // is given as the accessibility label. The save label is likewise read in its normal case.
  return (
    <View style={styles.editor}>
      <View style={styles.row}>
        <BottomSheetTextInput
          accessibilityLabel={duration}
          value={form.amount}
          onChangeText={typed => change({amount: parseAmount(typed)})}
          placeholder={String(index + 1)}
          placeholderTextColor={colors.faint}
          keyboardType="number-pad"
          style={[themed.input, styles.amount]}
        />
        {Object.values(PhaseType).map(unit => (
          <Pressable
            key={unit}
            accessibilityRole="button"
            accessibilityLabel={unit}
            {...selectedButtonProps(unit === form.unit)}
            hitSlop={6}
            onPress={() => change({unit})}
            style={styles.unit}
          >
            <Text style={[themed.unit, unit === form.unit && themed.chosenUnit]}>
              {unit[0]!.toUpperCase()}
            </Text>
          </Pressable>
        ))}
        <Text style={themed.number}>{padToTwoDigits(index + 1)}</Text>
      </View>
      <BottomSheetTextInput
        accessibilityLabel={inlineNamePlaceholder}
        value={form.title}
        onChangeText={title => change({title})}
        placeholder={inlineNamePlaceholder}
        placeholderTextColor={colors.faint}
        style={themed.input}
      />
      <BottomSheetTextInput
        accessibilityLabel={inlineResultPlaceholder}
        value={form.result}
        onChangeText={result => change({result})}
        placeholder={inlineResultPlaceholder}
        placeholderTextColor={colors.faint}
        multiline
        style={[themed.input, styles.result, AUTO_GROW_INPUT_STYLE]}
      />
      <PhasePlannedEndField
        plannedEnd={form.plannedEnd}
        onChange={plannedEnd => change({plannedEnd})}
      />
      <View style={styles.row}>
        <PrimaryButton
          small
          icon="checkmark"
          variant={canSave ? 'dark' : 'soft'}
          label={save.toUpperCase()}
          accessibilityLabel={save}
          disabled={!canSave}
          onPress={onSave}
          style={styles.save}
        />
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={close}
          hitSlop={8}
          onPress={onCancel}
          style={({pressed}) => [styles.cancel, pressed && styles.pressed]}
        >
          <X size={18} color={colors.muted} />
        </Pressable>
      </View>
    </View>
  )
}

/**
 * These entries come after the themed input style in the style arrays and therefore win: the
 * result field gets a minimum height of 72 instead of 46.
 */
const styles = StyleSheet.create({
  editor: {padding: 14, gap: 10},
  row: {flexDirection: 'row', alignItems: 'center', gap: 10},
  amount: {width: 58, textAlign: 'center'},
  unit: {minWidth: 28, minHeight: 36, alignItems: 'center', justifyContent: 'center'},
  result: {minHeight: 72, paddingTop: 12, textAlignVertical: 'top'},
  // No border, because only the disabled variant has one and the width would change.
  save: {borderWidth: 0},
  cancel: {width: 34, height: 34, alignItems: 'center', justifyContent: 'center'},
  pressed: {opacity: 0.7},
})

/**
 * The input style is shared by the duration, name and result fields. chosenUnit overrides only the
 * colour of unit, so selecting a unit doesn't change the size of its letter.
 */
const editorStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    input: {
      minHeight: 46,
      paddingHorizontal: 13,
      borderRadius: 13,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.background,
      fontSize: 15,
      lineHeight: 21,
      color: colors.ink,
    },
    unit: {fontSize: 15, fontWeight: '600', color: colors.faint},
    chosenUnit: {color: colors.ink},
    number: {
      flex: 1,
      fontSize: 24,
      fontWeight: '600',
      textAlign: 'right',
      color: colors.muted,
    },
  })
