import Check from 'lucide-react-native/icons/check'
import ChevronDown from 'lucide-react-native/icons/chevron-down'
import ChevronUp from 'lucide-react-native/icons/chevron-up'
import FileUp from 'lucide-react-native/icons/file-up'
import ImageOff from 'lucide-react-native/icons/image-off'
import X from 'lucide-react-native/icons/x'
import {useState} from 'react'
import {ActivityIndicator, Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {miscCopy} from '@/i18n/miscCopy'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {SmartCaptureWaveform} from '@/voice/SmartCaptureWaveform'
import {formatAudioRecordingTime} from '../audio/wave'
import {transcriptLines} from './blocks'
import {normalizeLinkUrl} from './menus'

interface LinkPanelProps {
  address: string
  /** An empty URL removes the link. */
  onSet: (address: string) => void
}

export function LinkPanel({address, onSet}: LinkPanelProps) {
  const themed = useThemedStyles(panelStyles)
  const colors = useColors()
  const [typed, setTyped] = useState(address)
  const set = () => onSet(normalizeLinkUrl(typed))
  return (
    <View style={styles.link}>
      <BottomSheetTextInput
        accessibilityLabel={miscCopy.blocks.link}
        value={typed}
        onChangeText={setTyped}
        onSubmitEditing={set}
        placeholder="https://"
        placeholderTextColor={colors.faint}
        autoCapitalize="none"
        autoCorrect={false}
        autoFocus
        keyboardType="url"
        inputMode="url"
        returnKeyType="done"
        style={themed.input}
      />
      <View style={styles.linkButtons}>
        <TextButton label={miscCopy.blocks.remove} onPress={() => onSet('')} />
        <TextButton label={miscCopy.blocks.done} isPrimary onPress={set} />
      </View>
    </View>
  )
}

interface TextButtonProps {
  label: string
  isPrimary?: boolean
  onPress: () => void
}

function TextButton({label, isPrimary = false, onPress}: TextButtonProps) {
  const themed = useThemedStyles(panelStyles)
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({pressed}) => [themed.button, isPrimary && themed.primary, pressed && styles.pressed]}
    >
      <Text style={[themed.buttonText, isPrimary && themed.primaryText]}>{label}</Text>
    </Pressable>
  )
}

interface StatusPanelProps {
  kind: 'image' | 'file'
  /** The current step. If null, `error` is shown. */
  step: string | null
  error: string | null
  onClose: () => void
}

/** Shows the progress or error of an image or file upload. */
export function StatusPanel({kind, step, error, onClose}: StatusPanelProps) {
  const themed = useThemedStyles(panelStyles)
  const colors = useColors()
  if (step === null && error === null) return null
  const Icon = kind === 'image' ? ImageOff : FileUp
  return (
    <View role={step === null ? 'alert' : 'status'} style={[themed.panel, styles.status]}>
      {step === null ? (
        <Icon size={18} color={colors.amber} />
      ) : (
        <ActivityIndicator size="small" color={colors.muted} />
      )}
      <Text style={[themed.text, step === null && {color: colors.amber}]}>{step ?? error}</Text>
      {step === null && <CloseButton label={miscCopy.blocks.closeFileError} onPress={onClose} />}
    </View>
  )
}

function CloseButton({label, onPress}: {label: string; onPress: () => void}) {
  const {muted} = useColors()
  return (
    <Pressable accessibilityRole="button" accessibilityLabel={label} hitSlop={8} onPress={onPress}>
      <X size={16} color={muted} />
    </Pressable>
  )
}

interface VoicePanelProps {
  error: string | null
  /** Whether a recording is running or waiting for a retry. */
  isRecordingShown: boolean
  canFinish: boolean
  canCancel: boolean
  seconds: number
  bars: readonly number[]
  transcript: string
  onCancel: () => void
  onFinish: () => void
}

export function VoicePanel({
  error,
  isRecordingShown,
  canFinish,
  canCancel,
  seconds,
  bars,
  transcript,
  onCancel,
  onFinish,
}: VoicePanelProps) {
  const {t} = useTranslation()
  const themed = useThemedStyles(panelStyles)
  const colors = useColors()
  const [isExpanded, setExpanded] = useState(false)
  // The next recording starts with a collapsed transcript.
  if (isExpanded && !isRecordingShown) setExpanded(false)
  const {hideText, showText} = miscCopy.blocks
  const Chevron = isExpanded ? ChevronUp : ChevronDown
  return (
    <View style={themed.panel}>
      {error !== null && (
        <View role="alert" style={[styles.status, isRecordingShown && styles.aboveRecording]}>
          <Text style={[themed.text, {color: colors.rose}]}>{error}</Text>
          {!isRecordingShown && <CloseButton label={t('common.close')} onPress={onCancel} />}
        </View>
      )}
      {isRecordingShown ? (
        <>
          <View style={themed.recording}>
            <Pressable
              accessibilityRole="button"
              accessibilityLabel={miscCopy.blocks.remove}
              disabled={!canCancel}
              hitSlop={6}
              onPress={onCancel}
              style={[styles.round, !canCancel && styles.disabled]}
            >
              <X size={18} color={colors.muted} />
            </Pressable>
            <Text style={themed.time}>{formatAudioRecordingTime(seconds)}</Text>
            <View style={styles.wave}>
              <SmartCaptureWaveform bars={bars} barCount={33} barWidth={3} gap={3} />
            </View>
            <Pressable
              accessibilityRole="button"
              accessibilityLabel={miscCopy.blocks.done}
              disabled={!canFinish}
              hitSlop={6}
              onPress={onFinish}
              style={[styles.round, {backgroundColor: colors.selectedFill}]}
            >
              {canFinish ? (
                <Check size={18} strokeWidth={2.4} color={colors.selectedInk} />
              ) : (
                <ActivityIndicator size="small" color={colors.selectedInk} />
              )}
            </Pressable>
          </View>
          {isExpanded && (
            <ScrollView style={styles.transcript}>
              {transcriptLines(transcript).map((line, index) => (
                // Lines are only appended, so the index is a stable key.
                // oxlint-disable-next-line react/no-array-index-key
                <Text key={index} style={themed.text}>
                  {line}
                </Text>
              ))}
            </ScrollView>
          )}
          <Pressable
            accessibilityRole="button"
            aria-expanded={isExpanded}
            hitSlop={4}
            onPress={() => setExpanded(!isExpanded)}
            style={styles.toggle}
          >
            <Chevron size={14} color={colors.muted} />
            <Text style={themed.toggleText}>{isExpanded ? hideText : showText}</Text>
          </Pressable>
        </>
      ) : (
        error === null && <ActivityIndicator color={colors.muted} style={styles.spinner} />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  link: {padding: 6, gap: 10},
  linkButtons: {flexDirection: 'row', gap: 8},
  pressed: {opacity: 0.7},
  status: {flexDirection: 'row', alignItems: 'center', gap: 10},
  aboveRecording: {marginBottom: 6},
  round: {
    width: 34,
    height: 34,
    borderRadius: 17,
    alignItems: 'center',
    justifyContent: 'center',
  },
  disabled: {opacity: 0.4},
  wave: {flex: 1, minWidth: 0, overflow: 'hidden'},
  transcript: {maxHeight: 180, marginTop: 8},
  toggle: {
    minHeight: 30,
    marginTop: 4,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 5,
  },
  spinner: {marginVertical: 8},
})

export const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      padding: 10,
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      boxShadow: '0 6px 20px rgba(0, 0, 0, 0.1)',
    },
    text: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.text},
    input: {
      height: 44,
      paddingHorizontal: 12,
      borderRadius: 12,
      borderWidth: 1,
      borderColor: colors.border,
      fontSize: 15,
      color: colors.ink,
    },
    button: {
      flex: 1,
      height: 40,
      borderRadius: 12,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    primary: {backgroundColor: colors.selectedFill},
    buttonText: {fontSize: 14, fontWeight: '600', color: colors.ink},
    primaryText: {color: colors.selectedInk},
    recording: {
      height: 46,
      paddingHorizontal: 6,
      borderRadius: 23,
      backgroundColor: colors.cream,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
    },
    time: {
      fontSize: 13,
      fontWeight: '600',
      fontVariant: ['tabular-nums'],
      color: colors.ink,
    },
    toggleText: {fontSize: 12, color: colors.muted},
  })
