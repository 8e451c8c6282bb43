import Mic from 'lucide-react-native/icons/mic'
import type {ComponentRef, RefObject} from 'react'
import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import {Text, TextInput} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useCursorAtEnd} from '@/ui/useCursorAtEnd'
import type {ReportSpeech} from '@/voice/useReportSpeech'
import {agentsCopy} from './copy'
import {useInstructionsVoice} from './useInstructionsVoice'

interface InstructionsFieldProps {
  ref: RefObject<ComponentRef<typeof TextInput> | null>
  value: string
  onChange: (text: string) => void
  reportSpeech: ReportSpeech
  /** Scrolls to the end of the field. */
  onShowEnd: () => void
}

const KEYBOARD_OPENS_MS = 220

/** Input for the agent's instructions, which can be typed or dictated. */
export function InstructionsField({
  ref,
  value,
  onChange,
  reportSpeech,
  onShowEnd,
}: InstructionsFieldProps) {
  const themed = useThemedStyles(fieldStyles)
  const colors = useColors()
  const {height} = useWindowDimensions()
  const {cursor, moveCursorToEnd} = useCursorAtEnd(ref)
  const fill = (text: string) => {
    onChange(text)
    moveCursorToEnd(text)
    requestAnimationFrame(onShowEnd)
  }
  const voice = useInstructionsVoice(value, fill, reportSpeech)
  return (
    <View style={styles.field}>
      <Text style={themed.label}>{agentsCopy.description}</Text>
      <View style={[themed.box, {minHeight: Math.max(188, Math.min(310, height - 430))}]}>
        <TextInput
          ref={ref}
          accessibilityLabel={agentsCopy.description}
          value={value}
          onChangeText={onChange}
          {...cursor}
          placeholder={agentsCopy.descriptionPlaceholder}
          placeholderTextColor={colors.faint}
          multiline
          onFocus={() => setTimeout(onShowEnd, KEYBOARD_OPENS_MS)}
          style={themed.text}
        />
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={voice.isRecording ? agentsCopy.finish : voice.label}
          disabled={voice.isDisabled}
          onPress={voice.toggleRecording}
          style={({pressed}) => [
            themed.voice,
            voice.isDisabled && styles.disabled,
            pressed && styles.pressed,
          ]}
        >
          <View style={themed.circle}>
            {voice.isRecording ? (
              <View style={themed.dot} />
            ) : (
              <Mic size={17} color={colors.amber} />
            )}
          </View>
          <Text numberOfLines={1} style={themed.voiceLabel}>
            {voice.label}
          </Text>
          {voice.isRecording && <Text style={themed.finish}>{agentsCopy.finish}</Text>}
        </Pressable>
      </View>
      {voice.error ? (
        <Text role="alert" style={themed.error}>
          {voice.error}
        </Text>
      ) : null}
    </View>
  )
}

const styles = StyleSheet.create({
  field: {gap: 7},
  disabled: {opacity: 0.55},
  pressed: {opacity: 0.7},
})

const fieldStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    label: {fontSize: 13, lineHeight: 18, fontWeight: '600', color: colors.ink},
    box: {
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      overflow: 'hidden',
    },
    text: {
      flex: 1,
      // Makes the focus ring follow the rounded box.
      borderTopLeftRadius: radii.lg - 1,
      borderTopRightRadius: radii.lg - 1,
      paddingHorizontal: 14,
      paddingTop: 13,
      paddingBottom: 10,
      fontSize: 16,
      lineHeight: 23,
      textAlignVertical: 'top',
      color: colors.ink,
    },
    voice: {
      minHeight: 52,
      paddingHorizontal: 10,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    circle: {
      width: 34,
      height: 34,
      borderRadius: 17,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amberSoft,
    },
    dot: {width: 11, height: 11, borderRadius: 6, backgroundColor: colors.rose},
    voiceLabel: {flex: 1, fontSize: 14, fontWeight: '500', color: colors.text},
    finish: {paddingRight: 6, fontSize: 14, fontWeight: '600', color: colors.rose},
    error: {fontSize: 13, lineHeight: 18, color: colors.rose},
  })
