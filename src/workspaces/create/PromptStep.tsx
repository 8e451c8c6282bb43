import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import Check from 'lucide-react-native/icons/check'
import Mic from 'lucide-react-native/icons/mic'
import X from 'lucide-react-native/icons/x'
import {useRef} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {Button} from '@/ui/kit/Button'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {ScriptTitle} from '@/ui/kit/ScriptTitle'
import {AIIcon} from '@/ui/marks/AIIcon'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useCursorAtEnd} from '@/ui/useCursorAtEnd'
import {SmartCaptureWaveform} from '@/voice/SmartCaptureWaveform'
import type {ReportSpeech} from '@/voice/useReportSpeech'
import {workspacesCopy} from '../copy'
import {usePromptVoice} from './usePromptVoice'

interface PromptStepProps {
  prompt: string
  onChange: (prompt: string) => void
  /** Submits `text`, by default the current prompt. */
  onSubmit: (text?: string) => void
  onSwitchToManual: () => void
  /** True while the last dictated words are being recognized before the prompt is submitted. */
  isSubmitting: boolean
  reportSpeech: ReportSpeech
}

/** First step of creating a workspace with the AI: the user describes it. */
export function PromptStep({
  prompt,
  onChange,
  onSubmit,
  onSwitchToManual,
  isSubmitting,
  reportSpeech,
}: PromptStepProps) {
  const themed = useThemedStyles(promptStyles)
  const colors = useColors()
  const {bottom} = useSafeAreaInsets()
  const field = useRef<{focus: () => void}>(null)
  const {cursor, moveCursorToEnd} = useCursorAtEnd(field)
  const fill = (text: string) => {
    onChange(text)
    moveCursorToEnd(text)
  }
  const voice = usePromptVoice(prompt, fill, reportSpeech)
  const texts = workspacesCopy.ai
  const isBlank = prompt.trim() === ''
  return (
    <BottomSheetScrollView
      style={styles.scroll}
      contentContainerStyle={[styles.content, {paddingBottom: Math.max(bottom, 16) + 8}]}
      showsVerticalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
    >
      <AIIcon size={64} />
      <ScriptTitle accessibilityRole="header" style={themed.title}>
        {texts.whatToCreate}
      </ScriptTitle>
      <View style={styles.wide}>
        <BottomSheetTextInput
          ref={input => {
            // The package types the ref as the component class instead of the input.
            field.current = input as unknown as {focus: () => void} | null
          }}
          accessibilityLabel={texts.whatToCreate}
          value={prompt}
          onChangeText={onChange}
          {...cursor}
          placeholder={texts.goalPlaceholder}
          placeholderTextColor={colors.faint}
          multiline
          style={[themed.field, AUTO_GROW_INPUT_STYLE]}
        />
        {!isBlank && (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={texts.clear}
            hitSlop={10}
            onPress={() => onChange('')}
            style={styles.clear}
          >
            <X size={18} color={colors.muted} />
          </Pressable>
        )}
      </View>
      {voice.error ? (
        <Text role="alert" style={themed.error}>
          {voice.error}
        </Text>
      ) : null}
      <VoiceControl voice={voice} />
      {isBlank ? (
        <Suggestions onSubmit={onSubmit} onChange={onChange} onSwitchToManual={onSwitchToManual} />
      ) : (
        <PrimaryButton
          icon="send"
          label={workspacesCopy.proposal.createProject}
          loading={isSubmitting}
          onPress={() => onSubmit()}
          style={styles.wide}
        />
      )}
    </BottomSheetScrollView>
  )
}

function VoiceControl({voice}: {voice: ReturnType<typeof usePromptVoice>}) {
  const themed = useThemedStyles(promptStyles)
  const colors = useColors()
  const {cancelRecording, finishRecording} = workspacesCopy.voice
  if (voice.isRecording) {
    return (
      <View style={styles.recording}>
        <View style={themed.pill}>
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={cancelRecording}
            hitSlop={8}
            onPress={voice.cancel}
          >
            <X size={20} color={colors.muted} />
          </Pressable>
          <SmartCaptureWaveform bars={voice.bars} barCount={44} barWidth={2} gap={2} />
          <Text style={themed.label}>{voice.label}</Text>
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={finishRecording}
            hitSlop={8}
            onPress={() => void voice.finish()}
          >
            <Check size={20} color={colors.amber} strokeWidth={2.6} />
          </Pressable>
        </View>
        <Text style={themed.hint}>{workspacesCopy.ai.voiceHint}</Text>
      </View>
    )
  }
  return (
    <Button
      tone="outline"
      icon={Mic}
      iconSize={18}
      ink={colors.amber}
      label={voice.label}
      loading={voice.isBusy}
      onPress={() => void voice.start()}
      labelStyle={themed.label}
      style={[themed.pill, styles.idle]}
    />
  )
}

function Suggestions({
  onSubmit,
  onChange,
  onSwitchToManual,
}: Pick<PromptStepProps, 'onSubmit' | 'onChange' | 'onSwitchToManual'>) {
  const themed = useThemedStyles(promptStyles)
  const {popular, preferManual, createWithoutAi} = workspacesCopy.ai
  return (
    <>
      <Text style={themed.popular}>{popular}</Text>
      <View style={styles.prompts}>
        {workspacesCopy.prompts.map(text => (
          <Pressable
            key={text}
            accessibilityRole="button"
            onPress={() => {
              onChange(text)
              onSubmit(text)
            }}
            style={({pressed}) => [themed.prompt, pressed && styles.pressed]}
          >
            <Text style={themed.promptText}>{text}</Text>
          </Pressable>
        ))}
      </View>
      <Pressable
        accessibilityRole="button"
        hitSlop={8}
        onPress={onSwitchToManual}
        style={({pressed}) => [styles.manual, pressed && styles.pressed]}
      >
        <Text style={themed.hint}>
          {preferManual} <Text style={themed.link}>{createWithoutAi}</Text>
        </Text>
      </Pressable>
    </>
  )
}

const styles = StyleSheet.create({
  scroll: {flex: 1},
  content: {paddingHorizontal: 16, paddingTop: 20, alignItems: 'center', gap: 16},
  wide: {width: '100%'},
  clear: {position: 'absolute', top: 12, right: 12},
  recording: {width: '100%', alignItems: 'center', gap: 8},
  idle: {width: 'auto', justifyContent: 'center'},
  prompts: {flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 8},
  manual: {minHeight: 40, justifyContent: 'center'},
  pressed: {opacity: 0.74},
})

const promptStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      maxWidth: 320,
      marginBottom: 8,
      fontFamily: 'CaveatSemiBold',
      fontSize: 40,
      lineHeight: 44,
      textAlign: 'center',
      color: colors.ink,
    },
    field: {
      minHeight: 88,
      maxHeight: 220,
      paddingLeft: 16,
      paddingRight: 42,
      paddingTop: 14,
      paddingBottom: 14,
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      fontSize: 16,
      lineHeight: 22,
      textAlignVertical: 'top',
      color: colors.ink,
    },
    error: {fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.rose},
    pill: {
      width: '100%',
      minHeight: 50,
      paddingHorizontal: 16,
      borderRadius: 25,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      gap: 10,
    },
    label: {fontSize: 14, fontWeight: '500', color: colors.text},
    hint: {fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.muted},
    link: {textDecorationLine: 'underline', color: colors.ink},
    popular: {
      marginTop: 4,
      fontSize: 12,
      fontWeight: '600',
      textTransform: 'uppercase',
      color: colors.muted,
    },
    prompt: {
      maxWidth: '100%',
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderRadius: 20,
      backgroundColor: colors.cream,
    },
    promptText: {fontSize: 14, lineHeight: 19, color: colors.text},
  })
