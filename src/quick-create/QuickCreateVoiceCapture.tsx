/*
 * Runs one voice session for quick create and shows its state as a recording pill, a busy row or
 * the button to start again. Recording begins on mount, so the parent starts it by rendering
 * QuickCreateVoiceCapture. Results go up through onToolCall, while onSessionReady hands the parent
 * the controls it needs to cancel the recording or to wait for the last speech. Failures are shown
 * as alerts and don't reject towards the parent when a recording is stopped.
 */
import Check from 'lucide-react-native/icons/check'
import Mic from 'lucide-react-native/icons/mic'
import X from 'lucide-react-native/icons/x'
import {useEffect, useEffectEvent} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useTranslation} from '@/i18n/i18n'
import type {AppLocale} from '@/i18n/locale'
import {analytics} from '@/platform/analytics/analytics'
import {useKeepAwake} from '@/platform/keepAwake'
import {Button} from '@/ui/kit/Button'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {formatRecordingTime} from '@/voice/capture/drafts'
import type {SmartCaptureDraftContext, ToolCallHandler} from '@/voice/capture/types'
import {buildSmartCaptureSessionUpdate} from '@/voice/realtime/sessionUpdates'
import {SmartCaptureWaveform} from '@/voice/SmartCaptureWaveform'
import {type SmartCaptureVoiceControls, useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'
import {quickCreateCopy} from './copy'

interface QuickCreateVoiceCaptureProps {
  /** The drafts and projects sent to the model when a recording starts. */
  draftContext: SmartCaptureDraftContext
  improveWithAi: boolean
  onToolCall: ToolCallHandler
  /** Receives the session's controls, or null when it is unmounted. */
  onSessionReady: (session: CaptureSession | null) => void
}

/**
 * The part of the session that the parent may use. Starting and stopping stay in this component.
 */
export type CaptureSession = Pick<
  SmartCaptureVoiceControls,
  'cancelRecording' | 'flushSpeech' | 'hasPendingSpeech'
>

interface CreateByVoiceButtonProps {
  disabled?: boolean
  onPress: () => void
}

/**
 * Holds no session itself, so it can also be shown where no recording has been started.
 */
export const CreateByVoiceButton = ({disabled, onPress}: CreateByVoiceButtonProps) => {
  const styles = useThemedStyles(captureStyles)
  return (
    <Button
      icon={Mic}
      iconSize={20}
      label={quickCreateCopy.createByVoice}
      disabled={disabled}
      onPress={onPress}
      style={styles.idle}
      labelStyle={styles.idleLabel}
    />
  )
}

const showVoiceError = (error: unknown) =>
  showErrorAlert(quickCreateCopy.voiceTitle, error, quickCreateCopy.tryAgain)

/** Starts recording when mounted and reports the model's tool calls. */
export function QuickCreateVoiceCapture({
  draftContext,
  improveWithAi,
  onToolCall,
  onSessionReady,
}: QuickCreateVoiceCaptureProps) {
  const styles = useThemedStyles(captureStyles)
  const colors = useColors()
  const {apiFetch} = useAuth()
  const voice = useSmartCaptureVoice({
    apiFetch,
    onToolCall,
    buildSessionUpdate: (language: AppLocale) =>
      buildSmartCaptureSessionUpdate(language, draftContext, improveWithAi),
  })
  const {state, isRecording, startRecording, stopRecording, cancelRecording, hasPendingSpeech} =
    voice
  useKeepAwake('tandeo-smart-capture-recording', isRecording)

  // An effect event reads the current startRecording without being a dependency, so the effect
  // below runs on mount only and a later render can't start a second recording.
  const start = useEffectEvent(() => void startRecording().catch(showVoiceError))
  useEffect(() => start(), [])

  // Gives false so that the caller of flushSpeech can tell a failed stop from a successful one,
  // for which stop gives true.
  const fail = (error: unknown) => {
    analytics.capture('smart capture recording failed')
    showVoiceError(error)
    return false
  }
  // Passing fail as the second argument turns a rejected stop into false instead of a rejection.
  const stop = () =>
    stopRecording().then(() => {
      analytics.capture('smart capture recording stopped')
      return true
    }, fail)
  // Speech still being recorded is delivered by stopping the recording; otherwise the session
  // flushes what it has. This function is a dependency of the effect below, so if its identity
  // changed on every render, the parent would be given null and a new session each time.
  const flushSpeech = useLatestCallback(() => (isRecording ? stop() : voice.flushSpeech()))

  const register = useEffectEvent(onSessionReady)
  useEffect(() => {
    // The parent must accept repeated calls: if one of the controls changes, it first receives
    // null from the cleanup and then the new set. After unmounting it is left with null, so it
    // can't call a session that is gone.
    register({cancelRecording, flushSpeech, hasPendingSpeech})
    return () => register(null)
  }, [cancelRecording, flushSpeech, hasPendingSpeech])

  // Starts again after an earlier recording has ended or failed. A failed start is also reported
  // to analytics here, while the automatic start on mount only shows the alert.
  const toggle = () => (isRecording ? stop() : startRecording().catch(fail))
  const cancel = () => {
    analytics.capture('smart capture cancelled')
    void cancelRecording()
  }

  // The order of the cases matters: connecting and recording come before isBusy, so the pill with
  // its cancel button isn't replaced by the busy row. The error is shown below any of them.
  return (
    <View style={styles.capture}>
      {state === 'connecting' || isRecording ? (
        <RecordingPill
          bars={voice.bars}
          seconds={isRecording ? voice.recordingSeconds : null}
          onCancel={cancel}
          onFinish={() => void toggle()}
        />
      ) : voice.isBusy ? (
        <View style={styles.busy} aria-busy accessibilityLiveRegion="polite">
          <ActivityIndicator size="small" color={colors.amber} />
          <Text style={styles.busyLabel}>{quickCreateCopy.parsing}</Text>
        </View>
      ) : (
        <CreateByVoiceButton onPress={() => void toggle()} />
      )}
      {voice.error !== null && (
        <Text role="alert" style={styles.error}>
          {voice.error}
        </Text>
      )}
    </View>
  )
}

interface RecordingPillProps {
  bars: readonly number[]
  /** Null while connecting. */
  seconds: number | null
  onCancel: () => void
  onFinish: () => void
}

function RecordingPill({bars, seconds, onCancel, onFinish}: RecordingPillProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(captureStyles)
  const colors = useColors()
  // Compared with null because 0 is a real time: a recording that has just begun must show the
  // timer and an enabled finish button. While connecting, finishing is disabled, as toggle would
  // then start another recording instead of stopping; cancelling stays possible.
  const isConnecting = seconds === null
  return (
    <View style={styles.pill}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t('common.cancel')}
        onPress={onCancel}
        style={({pressed}) => [styles.round, pressed && styles.pressed]}
      >
        <X size={20} color={colors.ink} />
      </Pressable>
      <View style={styles.middle}>
        <SmartCaptureWaveform bars={bars} />
      </View>
      {!isConnecting && <Text style={styles.time}>{formatRecordingTime(seconds)}</Text>}
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={quickCreateCopy.done}
        aria-busy={isConnecting}
        disabled={isConnecting}
        onPress={onFinish}
        style={({pressed}) => [
          styles.round,
          styles.finish,
          isConnecting && styles.connecting,
          pressed && styles.pressed,
        ]}
      >
        {isConnecting ? (
          <ActivityIndicator size="small" color={colors.selectedInk} />
        ) : (
          <Check size={20} color={colors.selectedInk} />
        )}
      </Pressable>
    </View>
  )
}

/**
 * The idle button, the pill and the busy row share a minimum height of 56 and a radius of 28, so
 * changing state doesn't move the layout. The pill gets there from its round buttons: 44 plus a
 * padding of 6 above and below. Tabular digits keep the time from shifting as it counts.
 */
const captureStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    capture: {gap: 8},
    idle: {minHeight: 56, paddingHorizontal: 20, borderRadius: 28, gap: 10},
    idleLabel: {fontSize: 16},
    pill: {
      minHeight: 56,
      padding: 6,
      borderRadius: 28,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
      backgroundColor: colors.cream,
    },
    middle: {flex: 1, minWidth: 0},
    round: {
      width: 44,
      height: 44,
      borderRadius: 22,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.raisedFill,
    },
    finish: {backgroundColor: colors.selectedFill},
    connecting: {opacity: 0.56},
    time: {
      minWidth: 44,
      textAlign: 'center',
      fontSize: 15,
      fontWeight: '600',
      fontVariant: ['tabular-nums'],
      color: colors.amber,
    },
    busy: {
      minHeight: 56,
      paddingHorizontal: 20,
      borderRadius: 28,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 10,
      backgroundColor: colors.cream,
    },
    busyLabel: {flexShrink: 1, fontSize: 15, fontWeight: '500', color: colors.ink},
    error: {paddingHorizontal: 8, fontSize: 13, textAlign: 'center', color: colors.rose},
    pressed: {opacity: 0.78},
  })
