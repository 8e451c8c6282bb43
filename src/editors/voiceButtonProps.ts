import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'
import type {EventVoiceButtonProps} from './EventVoiceButton'

/** Returns the voice button's props for a session. The button is disabled while the session is busy. */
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
