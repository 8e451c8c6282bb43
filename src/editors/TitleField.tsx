import {type ComponentProps, type ComponentRef, useEffect, useRef} from 'react'
import {Platform, StyleSheet, View} from 'react-native'
import {AUTO_GROW_INPUT_STYLE, TextInput} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import type {RecordEditor} from './EditorHeader'
import {EventVoiceButton} from './EventVoiceButton'

interface TitleFieldProps {
  editor: RecordEditor
  placeholder: string
  voice: ComponentProps<typeof EventVoiceButton>
}

/** On phones, focus the field only after the panel's opening animation, because the keyboard would disturb it. */
const FOCUS_DELAY_MS = Platform.OS === 'web' ? 0 : 320

/**
 * The title field with its voice button. It receives the focus for a new record, and the keyboard's "done" key saves
 * that.
 */
export function TitleField({editor, placeholder, voice}: TitleFieldProps) {
  const {form, change, visible, opening, isNew} = editor
  const themed = useThemedStyles(fieldStyles)
  const {faint} = useColors()
  const isLarge = useLargeText()
  const field = useRef<ComponentRef<typeof TextInput>>(null)
  useEffect(() => {
    if (!visible || !isNew) return
    const timer = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS)
    return () => clearTimeout(timer)
  }, [visible, isNew, opening])
  return (
    <View style={styles.title}>
      <TextInput
        ref={field}
        accessibilityLabel={placeholder}
        placeholder={placeholder}
        placeholderTextColor={faint}
        value={form.title}
        editable={!editor.isSaving}
        onChangeText={text =>
          change({type: 'change', fields: {title: text.replace(/\s*\n/g, ' ')}})
        }
        multiline={isLarge}
        submitBehavior="blurAndSubmit"
        returnKeyType="done"
        onSubmitEditing={() => {
          if (isNew && form.title.trim()) editor.save()
        }}
        style={[themed.input, isLarge && [styles.largeInput, AUTO_GROW_INPUT_STYLE]]}
      />
      <EventVoiceButton {...voice} variant="inline" style={styles.voice} />
    </View>
  )
}

const styles = StyleSheet.create({
  title: {flex: 1, minWidth: 0, justifyContent: 'center'},
  voice: {position: 'absolute', right: 5},
  // With large text, a single line would show only two or three words.
  largeInput: {height: 'auto', minHeight: 44, paddingVertical: 10},
})

const fieldStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    input: {
      height: 44,
      paddingLeft: 14,
      paddingRight: 52,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      fontSize: 16,
      color: colors.ink,
      backgroundColor: colors.surface,
    },
  })
