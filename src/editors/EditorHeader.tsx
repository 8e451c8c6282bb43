import Trash from 'lucide-react-native/icons/trash-2'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {TITLE_MAX_FONT_SCALE, useLargeText} from '@/ui/useLargeText'

/** The state and actions that the task and event editors share. */
export interface RecordEditor {
  form: {title: string}
  change: (action: {type: 'change'; fields: {title: string}}) => void
  visible: boolean
  /** A counter that changes whenever the form is filled again. */
  opening: number
  isNew: boolean
  isSaving: boolean
  isDeleting: boolean
  save: () => void
  /** Deletes the record. Null if there is nothing to delete. */
  remove: (() => void) | null
}

interface EditorHeaderProps {
  editor: RecordEditor
  title: string
  deleteLabel: string
  saveLabel: string
}

export function EditorHeader({editor, title, deleteLabel, saveLabel}: EditorHeaderProps) {
  const {isSaving, isDeleting, save, remove} = editor
  const themed = useThemedStyles(headerStyles)
  const colors = useColors()
  const isLarge = useLargeText()
  const isBusy = isSaving || isDeleting
  const cannotSave = isBusy || editor.form.title.trim() === ''
  return (
    <View style={styles.header}>
      <Text
        accessibilityRole="header"
        maxFontSizeMultiplier={TITLE_MAX_FONT_SCALE}
        numberOfLines={isLarge ? 2 : 1}
        style={themed.heading}
      >
        {title}
      </Text>
      {remove && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={deleteLabel}
          aria-busy={isDeleting}
          disabled={isBusy}
          hitSlop={6}
          onPress={remove}
          style={({pressed}) => [
            styles.delete,
            isBusy && styles.disabled,
            pressed && styles.pressed,
          ]}
        >
          {isDeleting ? (
            <ActivityIndicator size="small" color={colors.rose} />
          ) : (
            <Trash size={18} color={colors.rose} />
          )}
        </Pressable>
      )}
      <Button
        label={saveLabel}
        loading={isSaving}
        spinner="label"
        disabled={cannotSave}
        disabledOpacity={1}
        pressedOpacity={0.7}
        hitSlop={6}
        onPress={save}
        accessibilityLabel={saveLabel}
        ink={cannotSave ? colors.muted : undefined}
        style={[styles.save, cannotSave && {backgroundColor: colors.border}]}
        labelStyle={styles.saveLabel}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  header: {flexDirection: 'row', alignItems: 'center', gap: 8},
  save: {
    minHeight: 32,
    minWidth: 76,
    paddingVertical: 0,
    paddingHorizontal: 14,
    borderRadius: 16,
  },
  saveLabel: {fontSize: 13},
  delete: {width: 32, height: 32, alignItems: 'center', justifyContent: 'center'},
  pressed: {opacity: 0.7},
  disabled: {opacity: 0.5},
})

const headerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {flex: 1, minWidth: 0, fontSize: 18, fontWeight: '600', color: colors.ink},
  })
