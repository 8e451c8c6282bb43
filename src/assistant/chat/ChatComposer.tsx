import Send from 'lucide-react-native/icons/send'
import {useState} from 'react'
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {EventVoiceButton, type EventVoiceButtonProps} from '@/editors/EventVoiceButton'
import {IconButton} from '@/ui/kit/IconButton'
import {Text, TextInput} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {aiScreenCopy} from '../copy'

const LINE_HEIGHT = 18
const PADDING = 8
const MAX_LINES = 3

interface ChatComposerProps {
  value: string
  /** If true, sending is disabled. */
  loading: boolean
  placeholder: string
  voiceBars: readonly number[]
  voiceDisabled: boolean
  voiceStatus: EventVoiceButtonProps['status']
  onChangeText: (text: string) => void
  onFocus: () => void
  onSend: () => void
  onVoicePress: () => void
}

/** Input for a chat message. It grows with the text up to three lines. */
export function ChatComposer({
  value,
  loading,
  placeholder,
  voiceBars,
  voiceDisabled,
  voiceStatus,
  onChangeText,
  onFocus,
  onSend,
  onVoicePress,
}: ChatComposerProps) {
  const themed = useThemedStyles(composerStyles)
  const colors = useColors()
  const {fontScale} = useWindowDimensions()
  const [lineCount, setLineCount] = useState(1)
  const [isFocused, setFocused] = useState(false)
  const lineHeight = LINE_HEIGHT * fontScale
  const canSend = !loading && value.trim() !== ''
  return (
    <View style={[themed.composer, isFocused && themed.focused]}>
      <View style={styles.field}>
        {/* Invisible copy of the text that measures its lines, because browsers don't report them. */}
        <Text
          aria-hidden
          accessible={false}
          importantForAccessibility="no-hide-descendants"
          onLayout={({nativeEvent}) => {
            const lines = Math.round(nativeEvent.layout.height / lineHeight)
            setLineCount(Math.min(MAX_LINES, Math.max(1, lines)))
          }}
          style={[styles.text, styles.measure]}
        >
          {/* An empty last line has no height, so add a space. */}
          {value.endsWith('\n') ? `${value}\u00a0` : value || placeholder}
        </Text>
        <TextInput
          multiline
          accessibilityLabel={placeholder}
          value={value}
          placeholder={placeholder}
          placeholderTextColor={colors.faint}
          onChangeText={onChangeText}
          onFocus={() => {
            setFocused(true)
            onFocus()
          }}
          onBlur={() => setFocused(false)}
          scrollEnabled={lineCount === MAX_LINES}
          style={[
            styles.text,
            themed.input,
            {height: lineCount * lineHeight + 2 * PADDING},
            lineCount < MAX_LINES && styles.still,
          ]}
        />
      </View>
      <EventVoiceButton
        variant="inline"
        label={aiScreenCopy.voiceTitle}
        status={voiceStatus}
        bars={voiceBars}
        disabled={voiceDisabled}
        onPress={onVoicePress}
      />
      <IconButton
        round
        icon={Send}
        iconSize={17}
        color={colors.surface}
        accessibilityLabel={aiScreenCopy.send}
        disabled={!canSend}
        hitSlop={4}
        onPress={onSend}
        style={[themed.send, !canSend && styles.disabled]}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  field: {flex: 1, minWidth: 0},
  text: {fontSize: 12, lineHeight: LINE_HEIGHT},
  measure: {position: 'absolute', left: 0, right: 0, opacity: 0, pointerEvents: 'none'},
  still: {overflow: 'hidden'},
  disabled: {opacity: 0.42},
})

const composerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    composer: {
      minHeight: 50,
      paddingLeft: 14,
      paddingRight: 7,
      paddingVertical: 7,
      borderRadius: 25,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'flex-end',
      gap: 6,
    },
    focused: {borderColor: colors.amber},
    input: {
      paddingHorizontal: 0,
      paddingVertical: PADDING,
      textAlignVertical: 'top',
      // The composer's border shows the focus instead.
      outlineStyle: 'solid',
      outlineWidth: 0,
      color: colors.ink,
    },
    send: {width: 36, height: 36, backgroundColor: colors.amber},
  })
