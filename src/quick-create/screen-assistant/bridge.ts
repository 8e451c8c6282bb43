import {requireOptionalNativeModule} from 'expo'

export interface ScreenAssistantPreparedSession {
  sessionId?: string
  simulatorUnsupported?: boolean
}

export interface ScreenAssistantStatus {
  /** "broadcasting", "stopped" and "error" count; anything else means that it hasn't begun. */
  state: string
  error?: string
}

/** Overlapping pieces of one look at the screen, from top to bottom. */
export interface ScreenAssistantCapture {
  sessionId: string
  requestId: string
  frames: readonly {mimeType: string; base64: string}[]
}

type CaptureRequest = [sessionId: string, requestId: string, timeoutMs: number]

/** The app's own native module, which records the screen. */
export interface ScreenAssistantBridge {
  /** The device can't show its screen. */
  simulatorUnsupported?: boolean
  prepareSession(): Promise<ScreenAssistantPreparedSession>
  getStatus(sessionId: string): Promise<ScreenAssistantStatus>
  /** The screen is to be looked at now. */
  requestCapture(...request: CaptureRequest): Promise<unknown>
  /** Null when there was nothing to see in time. */
  awaitCapture(...request: CaptureRequest): Promise<ScreenAssistantCapture | null>
  requestStop(sessionId: string): Promise<unknown>
  cleanup(sessionId: string): Promise<unknown>
}

/** Null in a build without it. */
export const screenAssistantBridge =
  requireOptionalNativeModule<ScreenAssistantBridge>('ScreenAssistantBridge')
