import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'
import type {EventVoiceButtonProps} from './EventVoiceButton'

/** What the voice button shows of a session. It takes no press while the session is at work. */
export const voiceButtonProps = ({
  state,
  isRecording,
  isBusy,
  bars,
}: Pick<SmartCaptureVoiceControls, 'state' | 'isRecording' | 'isBusy' | 'bars'>): Pick<
  EventVoiceButtonProps,
  'status' | 'bars' | 'disabled'
> => ({
  status: isRecording
    ? 'recording'
    : state === 'connecting'
      ? 'connecting'
      : isBusy
        ? 'processing'
        : 'idle',
  bars,
  disabled: isBusy && !isRecording,
})
