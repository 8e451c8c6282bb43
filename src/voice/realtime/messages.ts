import type {SmartCaptureToolDefinition} from '../capture/types'

/** The first message of a session: the model's task, its tools and how it listens. */
export interface RealtimeSessionUpdate {
  event_id: string
  type: 'session.update'
  session: {
    type: 'realtime'
    output_modalities: readonly ['text'] | readonly ['audio']
    instructions: string
    tools: readonly SmartCaptureToolDefinition[]
    tool_choice: 'auto'
    audio: {
      input: {
        transcription: {model: 'gpt-4o-mini-transcribe'; language: string}
        turn_detection: {
          type: 'server_vad'
          threshold: number
          prefix_padding_ms: number
          silence_duration_ms: number
          /** The model answers by itself whenever the user pauses. */
          create_response: boolean
        }
      }
      output?: {voice: string}
    }
  }
}
