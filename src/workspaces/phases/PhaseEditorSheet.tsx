import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {PhaseType, type WorkspacePhase} from '@/data/types'
import {askToDiscard} from '@/editors/askToDiscard'
import {usePersistedForm} from '@/editors/usePersistedForm'
import {useUnsavedChangesGuard} from '@/editors/useUnsavedChangesGuard'
import {BottomSheet} from '@/ui/BottomSheet'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {CloseButton} from '@/ui/kit/CloseButton'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import type {PhaseFields} from './phaseChanges'
import {fillPhaseForm, isPhaseFormValid, parseAmount, toPhaseFields} from './phaseForm'
import {PhasePlannedEndField} from './PhasePlannedEndField'

interface PhaseEditorSheetProps {
  workspaceId: string
  /** Null for a new phase. */
  phase: WorkspacePhase | null
  /** Index of the phase, or the index that a new one will have. */
  index: number
  /** Called with the new and the initial values. The parent closes the sheet after saving. */
  onSave: (fields: PhaseFields, filled: PhaseFields) => void
  onClose: () => void
}

const SNAP_POINTS = ['92%']
/** Fields that are restored and merged together, because the amount depends on its unit. */
const DURATION_FIELDS = ['amount', 'unit'] as const

/** Mount it anew for each opening, so that updates from the service don't change the input. */
export function PhaseEditorSheet({
  workspaceId,
  phase,
  index,
  onSave,
  onClose,
}: PhaseEditorSheetProps) {
  const themed = useThemedStyles(formStyles)
  const colors = useColors()
  const {bottom} = useSafeAreaInsets()
  const draftKey = `phase:${workspaceId}:${phase ? (phase.id ?? index) : 'new'}`
  const {form, filled, change, ...persisted} = usePersistedForm(
    draftKey,
    () => fillPhaseForm(phase, index),
    {groups: [DURATION_FIELDS]},
  )
  const hasChanges = persisted.hasChanges()
  useUnsavedChangesGuard(() => hasChanges)
  const leave = () => (hasChanges ? askToDiscard(onClose) : onClose())
  const texts = workspacesCopy.phaseSheet
  const title = phase ? texts.editTitle : texts.title
  const canSave = isPhaseFormValid(form)
  return (
    <BottomSheet
      visible
      title={title}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.35}
      onClose={onClose}
      onCloseRequest={leave}
      hasWork={hasChanges}
    >
      <View style={styles.header}>
        <Text accessibilityRole="header" style={themed.title}>
          {title}
        </Text>
        <CloseButton label={texts.close} onPress={leave} />
      </View>
      <BottomSheetScrollView
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, {paddingBottom: Math.max(bottom, 16) + 8}]}
      >
        <Field label={workspacesCopy.edit.nameField}>
          <BottomSheetTextInput
            accessibilityLabel={workspacesCopy.edit.nameField}
            value={form.title}
            onChangeText={text => change({title: text})}
            placeholder={texts.namePlaceholder}
            placeholderTextColor={colors.faint}
            style={themed.input}
          />
        </Field>
        <Field label={texts.duration}>
          <View style={styles.duration}>
            <BottomSheetTextInput
              accessibilityLabel={texts.duration}
              value={form.amount}
              onChangeText={typed => change({amount: parseAmount(typed)})}
              placeholder={String(index + 1)}
              placeholderTextColor={colors.faint}
              keyboardType="number-pad"
              style={[themed.input, styles.amount]}
            />
            <View style={themed.units}>
              {Object.values(PhaseType).map(unit => (
                <Pressable
                  key={unit}
                  accessibilityRole="button"
                  {...selectedButtonProps(unit === form.unit)}
                  onPress={() => change({unit})}
                  style={[themed.unit, unit === form.unit && themed.chosenUnit]}
                >
                  <Text
                    // Limited, because three words share one line and can't wrap.
                    maxFontSizeMultiplier={1.3}
                    style={[themed.unitText, unit === form.unit && themed.chosenUnitText]}
                  >
                    {unit}s
                  </Text>
                </Pressable>
              ))}
            </View>
          </View>
        </Field>
        <PhasePlannedEndField
          plannedEnd={form.plannedEnd}
          onChange={plannedEnd => change({plannedEnd})}
        />
        <Field label={texts.result}>
          <BottomSheetTextInput
            accessibilityLabel={texts.result}
            value={form.result}
            onChangeText={result => change({result})}
            placeholder={texts.resultPlaceholder}
            placeholderTextColor={colors.faint}
            multiline
            style={[themed.input, styles.result, AUTO_GROW_INPUT_STYLE]}
          />
        </Field>
        <PrimaryButton
          variant={canSave ? 'dark' : 'soft'}
          label={phase ? texts.save : texts.submit}
          disabled={!canSave}
          onPress={() => onSave(toPhaseFields(form), toPhaseFields(filled))}
        />
      </BottomSheetScrollView>
    </BottomSheet>
  )
}

function Field({label, children}: {label: string; children: ReactNode}) {
  const themed = useThemedStyles(formStyles)
  return (
    <View style={styles.field}>
      <Text style={themed.label}>{label}</Text>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  header: {
    paddingHorizontal: 20,
    paddingBottom: 12,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
  },
  content: {paddingHorizontal: 20, gap: 18},
  field: {gap: 7},
  // Wraps the units onto their own line when there is little room, as in a zoomed browser window.
  duration: {flexDirection: 'row', flexWrap: 'wrap', gap: 10},
  amount: {width: 72, textAlign: 'center'},
  result: {minHeight: 110, paddingTop: 13, textAlignVertical: 'top'},
})

const formStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {flex: 1, fontSize: 20, lineHeight: 26, fontWeight: '600', color: colors.ink},
    label: {fontSize: 13, lineHeight: 18, fontWeight: '600', color: colors.ink},
    input: {
      minHeight: 50,
      paddingHorizontal: 14,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      fontSize: 15,
      lineHeight: 21,
      color: colors.ink,
    },
    units: {
      flexGrow: 1,
      flexBasis: 180,
      padding: 4,
      gap: 4,
      borderRadius: 14,
      backgroundColor: colors.cream,
      flexDirection: 'row',
    },
    unit: {
      flex: 1,
      minHeight: 42,
      paddingHorizontal: 4,
      borderRadius: 11,
      alignItems: 'center',
      justifyContent: 'center',
    },
    chosenUnit: {backgroundColor: colors.selectedFill},
    unitText: {fontSize: 12, fontWeight: '600', textTransform: 'uppercase', color: colors.text},
    chosenUnitText: {color: colors.selectedInk},
  })
