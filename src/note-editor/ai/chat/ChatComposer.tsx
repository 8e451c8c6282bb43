import Send from 'lucide-react-native/icons/send'
import {useState} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {AUTO_GROW_INPUT_STYLE, TextInput} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {noteAiCopy} from '../copy'

interface ChatComposerProps {
  value: string
  /** Disables typing and sending. */
  isLocked: boolean
  isSending: boolean
  onChangeText: (text: string) => void
  onSend: () => void
}

export function ChatComposer({
  value,
  isLocked,
  isSending,
  onChangeText,
  onSend,
}: ChatComposerProps) {
  const themed = useThemedStyles(composerStyles)
  const {faint, selectedInk} = useColors()
  const [isFocused, setFocused] = useState(false)
  const cannotSend = isLocked || value.trim() === ''
  return (
    <View style={[themed.composer, isFocused && themed.focused]}>
      <TextInput
        multiline
        accessibilityLabel={noteAiCopy.chatPlaceholder}
        value={value}
        onChangeText={onChangeText}
        editable={!isLocked}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        placeholder={noteAiCopy.chatPlaceholder}
        placeholderTextColor={faint}
        style={[themed.input, AUTO_GROW_INPUT_STYLE]}
      />
      <Pressable
        role="button"
        accessibilityLabel={noteAiCopy.sendMessage}
        aria-busy={isSending}
        disabled={cannotSend}
        hitSlop={4}
        onPress={onSend}
        style={({pressed}) => [
          themed.send,
          cannotSend && styles.disabled,
          pressed && styles.pressed,
        ]}
      >
        {isSending ? (
          <ActivityIndicator size="small" color={selectedInk} />
        ) : (
          <Send size={17} color={selectedInk} />
        )}
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({disabled: {opacity: 0.55}, pressed: {opacity: 0.78}})

const composerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    composer: {
      paddingLeft: 14,
      paddingRight: 6,
      paddingVertical: 6,
      flexDirection: 'row',
      alignItems: 'flex-end',
      gap: 8,
      borderRadius: 24,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    focused: {borderColor: colors.amber},
    input: {
      flex: 1,
      minWidth: 0,
      minHeight: 36,
      maxHeight: 96,
      paddingHorizontal: 0,
      paddingVertical: 8,
      textAlignVertical: 'top',
      // The composer's border shows the focus instead.
      outlineStyle: 'solid',
      outlineWidth: 0,
      fontSize: 15,
      lineHeight: 20,
      color: colors.ink,
    },
    send: {
      width: 36,
      height: 36,
      borderRadius: 18,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.selectedFill,
    },
  })
