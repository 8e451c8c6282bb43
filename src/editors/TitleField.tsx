import {type ComponentProps, type ComponentRef, useEffect, useRef} from 'react'
import {Platform, StyleSheet, View} from 'react-native'
import {TextInput} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {EventVoiceButton} from './EventVoiceButton'

interface TitleFieldProps {
  title: string
  placeholder: string
  /** A new record starts with its title, and the keyboard's key saves it. */
  isNew: boolean
  visible: boolean
  opening: number
  isSaving: boolean
  onChange: (title: string) => void
  onSave: () => void
  voice: ComponentProps<typeof EventVoiceButton>
}

/** On the phone the panel has to stand before the keyboard comes up; a real keyboard waits for nothing. */
const FOCUS_DELAY_MS = Platform.OS === 'web' ? 0 : 320

/** The title, to be typed or said. */
export function TitleField({
  title,
  placeholder,
  isNew,
  visible,
  opening,
  isSaving,
  onChange,
  onSave,
  voice,
}: TitleFieldProps) {
  const themed = useThemedStyles(fieldStyles)
  const {faint} = useColors()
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
        value={title}
        editable={!isSaving}
        onChangeText={onChange}
        returnKeyType="done"
        onSubmitEditing={() => {
          if (isNew && title.trim()) onSave()
        }}
        style={themed.input}
      />
      <EventVoiceButton {...voice} variant="inline" style={styles.voice} />
    </View>
  )
}

const styles = StyleSheet.create({
  title: {flex: 1, minWidth: 0, justifyContent: 'center'},
  voice: {position: 'absolute', right: 5},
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
