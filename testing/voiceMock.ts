import type {ToolCallHandler} from '@/voice/capture/types'
import type {SmartCaptureVoiceOptions} from '@/voice/realtime/engine'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'

/** Simulates voice input, since tests have no realtime session. */
export const voiceMock: {
  voice: Partial<SmartCaptureVoiceControls>
  /** Simulates a tool call of the speech model. */
  toolCall: ToolCallHandler
} = {
  voice: {},
  toolCall() {
    throw new Error('No component with voice input is mounted')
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
