import {requireOptionalNativeModule} from 'expo'

export interface ScreenAssistantPreparedSession {
  sessionId?: string
  simulatorUnsupported?: boolean
}

export interface ScreenAssistantStatus {
  /** "broadcasting", "stopped" or "error"; any other value means that it hasn't started. */
  state: string
  error?: string
}

/** Frames of one screenshot, from top to bottom, with overlaps. */
export interface ScreenAssistantCapture {
  sessionId: string
  requestId: string
  frames: readonly {mimeType: string; base64: string}[]
}

type CaptureRequest = [sessionId: string, requestId: string, timeoutMs: number]

/** The app's native module for screen recording. */
export interface ScreenAssistantBridge {
  /** Set if the device can't share its screen. */
  simulatorUnsupported?: boolean
  prepareSession(): Promise<ScreenAssistantPreparedSession>
  getStatus(sessionId: string): Promise<ScreenAssistantStatus>
  /** Requests a screenshot. */
  requestCapture(...request: CaptureRequest): Promise<unknown>
  /** Returns null on timeout. */
  awaitCapture(...request: CaptureRequest): Promise<ScreenAssistantCapture | null>
  requestStop(sessionId: string): Promise<unknown>
  cleanup(sessionId: string): Promise<unknown>
}

/** Null in builds without the native module. */
export const screenAssistantBridge =
  requireOptionalNativeModule<ScreenAssistantBridge>('ScreenAssistantBridge')
