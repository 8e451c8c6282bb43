import type {ToolCallHandler} from '@/voice/capture/types'
import type {SmartCaptureVoiceOptions} from '@/voice/realtime/engine'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'

/** Somebody speaks to a form, in place of a session that this device can't have. */
export const voiceMock: {
  voice: Partial<SmartCaptureVoiceControls>
  /** What the model calls when it has heard something. */
  toolCall: ToolCallHandler
} = {
  voice: {},
  toolCall() {
    throw new Error('Nobody listens')
  },
}

/** For `jest.mock('@/voice/useSmartCaptureVoice', …)`. */
export function mockVoiceModule() {
  const {useSmartCaptureVoice} = jest.requireActual('@/voice/useSmartCaptureVoice')
  return {
    useSmartCaptureVoice: (options: SmartCaptureVoiceOptions) => {
      voiceMock.toolCall = options.onToolCall
      return {...useSmartCaptureVoice(options), ...voiceMock.voice}
    },
  }
}
