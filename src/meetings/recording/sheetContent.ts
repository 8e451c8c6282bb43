import {showAlert} from '@/platform/alerts'
import {callRecordingCopy} from './copy'
import type {CallRecorder} from './callRecorder'
import type {CallRecordingState} from './recordingState'

interface SheetContent {
  icon: 'work' | 'microphone' | 'success' | 'failure'
  title: string
  text: string
  buttons: {label: string; kind: 'primary' | 'secondary' | 'destructive'; onPress: () => void}[]
  /** If undefined, the back button does nothing. */
  onBack?: () => void
  onBackdrop?: () => void
}

/** Asks for confirmation, because a meeting can't be repeated and the button is close to others. */
function discardButton(recording: CallRecorder): SheetContent['buttons'][number] {
  const {discardRecording, discardTitle, discardText, keepRecording} = callRecordingCopy
  const ask = () =>
    showAlert(
      discardTitle,
      discardText,
      [
        {text: keepRecording, style: 'cancel'},
        {text: discardRecording, style: 'destructive', onPress: () => void recording.discard()},
      ],
      {cancelable: true},
    )
  return {label: discardRecording, kind: 'destructive', onPress: ask}
}

function describeError(
  {errorKind, errorText, isRecorded, target, recording: storedRecording}: CallRecordingState,
  recording: CallRecorder,
): SheetContent {
  const {reset, retry, recordAgain} = recording
  const copy = callRecordingCopy
  const titles = {
    permission: copy.errorMicTitle,
    emptyTranscription: copy.errorEmptyTitle,
    tooLarge: copy.errorTooLargeTitle,
    unprocessable: copy.errorGenericTitle,
    retryable: copy.errorGenericTitle,
  }
  const buttons: SheetContent['buttons'] = [{label: copy.close, kind: 'secondary', onPress: reset}]
  if (errorKind === 'emptyTranscription')
    buttons.unshift({label: copy.recordAgain, kind: 'primary', onPress: () => void recordAgain()})
  if (errorKind === 'retryable' && (isRecorded || target?.kind === 'recovered'))
    buttons.unshift({label: copy.retry, kind: 'primary', onPress: () => void retry()})
  // The next start offers the recording again, so the user needs a way to delete it.
  if (storedRecording && errorKind !== 'emptyTranscription' && target?.kind === 'recovered')
    buttons.push(discardButton(recording))
  return {
    icon: 'failure',
    title: titles[errorKind],
    text: errorText,
    buttons,
    onBack: reset,
    onBackdrop: reset,
  }
}

/** Returns the sheet's texts and buttons for each phase. */
export function getRecordingSheetContent(
  state: CallRecordingState,
  recording: CallRecorder,
  onOpenNote: () => void,
): SheetContent {
  const copy = callRecordingCopy
  const {target, phase, isRecorded, wasCutOff} = state
  const {goTo, dismissStartPrompt, reset} = recording
  const discard = discardButton(recording)
  const work = (title: string, text: string): SheetContent => ({
    icon: 'work',
    title,
    text,
    buttons: [],
  })
  switch (phase) {
    case 'starting':
      return work(copy.startingTitle, copy.startingText)
    case 'discarding':
      return work(copy.discardingTitle, copy.discardingText)
    case 'processing':
      return work(copy.processingTitle, copy.processingWithSummary)
    case 'error':
      return describeError(state, recording)
    case 'success':
      return {
        icon: 'success',
        title: copy.successTitle,
        text: copy.successText,
        buttons: [{label: copy.openNote, kind: 'primary', onPress: onOpenNote}],
        onBack: reset,
        onBackdrop: reset,
      }
    case 'finishPrompt':
      return {
        icon: 'microphone',
        title: copy.finishTitle,
        text: target?.kind === 'event' ? copy.finishTextIdle : copy.finishText,
        buttons: [
          {
            label: copy.finishRecording,
            kind: 'primary',
            onPress: () => goTo('audioSavePrompt'),
          },
          {label: copy.continueRecording, kind: 'secondary', onPress: () => goTo('recording')},
          discard,
        ],
        onBack: () => goTo('recording'),
      }
    case 'audioSavePrompt':
      return {
        icon: 'microphone',
        title: copy.saveAudioTitle,
        text: `${wasCutOff ? copy.cutOff : ''}${copy.saveAudioWithSummary}${copy.saveAudioSuffix}`,
        buttons: [
          {label: copy.saveAudio, kind: 'primary', onPress: () => void recording.finish(true)},
          {
            label: copy.dontSaveAudio,
            kind: 'secondary',
            onPress: () => void recording.finish(false),
          },
          ...(isRecorded ? [{label: copy.notNow, kind: 'secondary', onPress: reset} as const] : []),
          discard,
        ],
        // A finished recording can't be continued.
        onBack: isRecorded ? reset : () => goTo('finishPrompt'),
      }
    default:
      return {
        icon: 'microphone',
        title: copy.eventStarting(target?.kind === 'event' ? target.call.event.title : copy.event),
        text: copy.startPromptText,
        buttons: [
          {label: copy.startRecording, kind: 'primary', onPress: () => void recording.begin()},
          {label: copy.notNow, kind: 'secondary', onPress: dismissStartPrompt},
        ],
        onBack: dismissStartPrompt,
        onBackdrop: dismissStartPrompt,
      }
  }
}
