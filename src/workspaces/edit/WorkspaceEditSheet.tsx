/*
 * Draws the sheet for editing a workspace: a header that previews its card, the input fields, and
 * a footer with the error and the buttons. The parts keep no form state of their own;
 * useProjectForm creates one model, and each part gets it as a prop. Typing calls change, which
 * updates the form and so redraws the fields and the preview together. The header's cross and the
 * sheet's own closing go through leave, while the footer uses cancel and save.
 */
import RefreshCw from 'lucide-react-native/icons/refresh-cw'
import X from 'lucide-react-native/icons/x'
import {Pressable, StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {Button} from '@/ui/kit/Button'
import {Sheet} from '@/ui/Sheet'
import {AUTO_GROW_INPUT_STYLE, Text, TextInput} from '@/ui/Text'
import {normalizeHexColor} from '@/ui/theme/hexColors'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useTheme, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {getWorkspaceCardTone} from '../cardTone'
import {workspacesCopy} from '../copy'
import {type ProjectFormModel, useProjectForm} from './useProjectForm'

interface WorkspaceEditSheetProps {
  visible: boolean
  workspace: Workspace
  onClose: () => void
}

/** Form for the name, goal and colours of a workspace. */
export function WorkspaceEditSheet({visible, workspace, onClose}: WorkspaceEditSheetProps) {
  // Runs even while the sheet is hidden, as hooks must be called on each render; visible tells it
  // whether there is an open form.
  const model = useProjectForm(visible, workspace, onClose)
  // The sheet's built-in header is switched off because EditHeader brings its own title and close
  // button. Closing calls model.leave and not the onClose prop, so it asks first if there are
  // unsaved changes and does nothing while a save runs.
  return (
    <Sheet
      visible={visible}
      title={workspacesCopy.edit.title}
      showHeader={false}
      fixedHeader
      onClose={model.leave}
      header={<EditHeader model={model} />}
      footer={<EditFooter model={model} />}
    >
      <EditFields model={model} />
    </Sheet>
  )
}

/** Preview of the workspace card. */
function EditHeader({model}: {model: ProjectFormModel}) {
  const {colors, mode} = useTheme()
  const themed = useThemedStyles(editStyles)
  // Computed from the form and not from the saved workspace, so typed colours and a new palette
  // show in the preview before saving.
  const tone = getWorkspaceCardTone(model.form, colors, mode === 'dark')
  // A blank name falls back to the untitled text: with only spaces typed, trim gives an empty
  // string. Saving is disabled in that same state, so the fallback is for display and isn't
  // stored.
  return (
    <View
      style={[
        styles.header,
        {backgroundColor: tone.background, borderColor: normalizeHexColor(tone.border)},
      ]}
    >
      <View style={styles.grows}>
        <Text style={[themed.caption, {color: tone.muted}]}>{workspacesCopy.edit.title}</Text>
        <Text
          accessibilityRole="header"
          numberOfLines={1}
          style={[styles.name, {color: tone.text}]}
        >
          {model.form.name.trim() || workspacesCopy.defaults.untitled}
        </Text>
      </View>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={workspacesCopy.edit.closeEdit}
        hitSlop={10}
        onPress={model.leave}
      >
        <X size={20} color={tone.text} />
      </Pressable>
    </View>
  )
}

/**
 * Each input is controlled: it shows a form value and reports only its own field to change. The
 * palette button goes through the model instead, as choosing a palette also takes the colours of
 * other workspaces into account. The form's color field has no input here.
 */
function EditFields({model: {form, change, showNextPalette}}: {model: ProjectFormModel}) {
  const themed = useThemedStyles(editStyles)
  const colors = useColors()
  const texts = workspacesCopy.edit
  // The goal input lists styles.goal after themed.input, and later styles win, so 110 replaces the
  // minimum height of 48 from the shared input style.
  return (
    <View style={styles.fields}>
      <View style={styles.field}>
        <Text style={themed.label}>{texts.nameField}</Text>
        <TextInput
          accessibilityLabel={workspacesCopy.defaults.projectName}
          value={form.name}
          onChangeText={name => change({name})}
          placeholder={workspacesCopy.defaults.projectName}
          placeholderTextColor={colors.faint}
          style={themed.input}
        />
      </View>
      <View style={styles.field}>
        <Text style={themed.label}>{texts.goalField}</Text>
        <TextInput
          accessibilityLabel={texts.goalLabel}
          value={form.goal}
          onChangeText={goal => change({goal})}
          placeholder={texts.goalPlaceholder}
          placeholderTextColor={colors.faint}
          multiline
          style={[themed.input, styles.goal, AUTO_GROW_INPUT_STYLE]}
        />
      </View>
      <View style={themed.panel}>
        <Text style={themed.label}>{texts.cardStyle}</Text>
        <Text style={themed.caption}>{texts.cardStyleHint}</Text>
        <View style={styles.colorFields}>
          <ColorField
            label={texts.background}
            accessibilityLabel={texts.backgroundLabel}
            placeholder="#F7F2EA"
            value={form.bgColor}
            empty={colors.cream}
            onChange={bgColor => change({bgColor})}
          />
          <ColorField
            label={texts.border}
            accessibilityLabel={texts.borderLabel}
            placeholder="#E6DED1"
            value={form.borderColor}
            empty={colors.border}
            onChange={borderColor => change({borderColor})}
          />
        </View>
        <Button
          tone="outline"
          icon={RefreshCw}
          iconSize={16}
          label={texts.otherPalette}
          onPress={showNextPalette}
          style={styles.button}
        />
      </View>
    </View>
  )
}

interface ColorFieldProps {
  label: string
  accessibilityLabel: string
  placeholder: string
  /**
   * The text as typed, which may be an unfinished colour; it is checked on save.
   */
  value: string
  /** Colour of the swatch when the value isn't a valid colour. */
  empty: string
  onChange: (typed: string) => void
}

/**
 * Passes typed text on without normalising it, so that the input doesn't rewrite what the user is
 * in the middle of typing. Only the swatch uses the normalised colour, and it follows the text on
 * each change. Autocorrection is off because hex codes aren't words.
 */
function ColorField({
  label,
  accessibilityLabel,
  placeholder,
  value,
  empty,
  onChange,
}: ColorFieldProps) {
  const themed = useThemedStyles(editStyles)
  const {faint} = useColors()
  return (
    <View style={styles.colorField}>
      <Text style={themed.caption}>{label}</Text>
      <View style={themed.colorInput}>
        <View style={[themed.swatch, {backgroundColor: normalizeHexColor(value) ?? empty}]} />
        <TextInput
          accessibilityLabel={accessibilityLabel}
          value={value}
          onChangeText={onChange}
          placeholder={placeholder}
          placeholderTextColor={faint}
          autoCapitalize="characters"
          autoCorrect={false}
          style={themed.colorText}
        />
      </View>
    </View>
  )
}

/**
 * Cancel is disabled during a save, and it closes without the question that leave may ask. Save is
 * disabled for a blank name or a running save, but not for a wrong colour or an unchanged form:
 * pressing it then shows the error or just closes the sheet.
 */
function EditFooter({model}: {model: ProjectFormModel}) {
  const {error, isSaving, canSave, cancel, save} = model
  const themed = useThemedStyles(editStyles)
  return (
    <View style={styles.footer}>
      {/* In the footer, so that it is visible whatever the scroll position. */}
      {error !== '' && (
        <Text role="alert" style={themed.error}>
          {error}
        </Text>
      )}
      <View style={styles.actions}>
        <Button
          tone="outline"
          label={workspacesCopy.edit.cancel}
          disabled={isSaving}
          disabledOpacity={0.6}
          onPress={cancel}
          style={[styles.button, styles.grows]}
        />
        <Button
          label={workspacesCopy.edit.save}
          loading={isSaving}
          spinner="label"
          disabled={!canSave}
          disabledOpacity={0.6}
          onPress={() => void save()}
          style={[styles.button, styles.grows]}
        />
      </View>
    </View>
  )
}

/**
 * In grows and colorField, minWidth 0 lets a flex item become narrower than its content on web, so
 * a long name is cut off and doesn't push the close button aside.
 */
const styles = StyleSheet.create({
  header: {
    marginHorizontal: 16,
    marginBottom: 16,
    padding: 14,
    borderRadius: 18,
    borderWidth: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  grows: {flex: 1, minWidth: 0},
  name: {marginTop: 2, fontSize: 19, lineHeight: 25, fontWeight: '600'},
  fields: {gap: 16},
  field: {gap: 7},
  goal: {minHeight: 110, paddingTop: 13, textAlignVertical: 'top'},
  colorFields: {flexDirection: 'row', gap: 10},
  colorField: {flex: 1, minWidth: 0, gap: 5},
  footer: {paddingTop: 12, gap: 10},
  actions: {flexDirection: 'row', gap: 10},
  button: {minHeight: 48, paddingHorizontal: 12},
})

/**
 * Holds the styles that use palette colours. The sheet above is created once when the module loads
 * and can't follow a theme change.
 */
const editStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    caption: {fontSize: 12, lineHeight: 17, color: colors.muted},
    label: {fontSize: 13, lineHeight: 18, fontWeight: '600', color: colors.ink},
    input: {
      minHeight: 48,
      paddingHorizontal: 14,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      fontSize: 15,
      lineHeight: 21,
      color: colors.ink,
    },
    panel: {
      padding: 14,
      gap: 10,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    colorInput: {
      minHeight: 44,
      paddingLeft: 8,
      borderRadius: 12,
      borderWidth: 1,
      borderColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
    },
    swatch: {width: 26, height: 26, borderRadius: 8, borderWidth: 1, borderColor: colors.border},
    colorText: {flex: 1, minWidth: 0, minHeight: 42, fontSize: 13, color: colors.ink},
    error: {
      padding: 12,
      borderRadius: 12,
      borderWidth: 1,
      borderColor: colors.rose,
      fontSize: 14,
      lineHeight: 20,
      color: colors.rose,
    },
  })
