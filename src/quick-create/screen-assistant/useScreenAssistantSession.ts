import {useEffect, useEffectEvent, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {systemClock} from '@/platform/clock'
import {deviceCrypto} from '@/platform/crypto'
import type {SmartCaptureDraftContext, ToolCallHandler} from '@/voice/capture/types'
import {buildScreenAssistantSessionUpdate} from '@/voice/realtime/sessionUpdates'
import {useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'
import {screenAssistantBridge} from './bridge'
import {liveActivity} from './liveActivity'
import {createScreenAssistantSession} from './screenAssistantSession'

export interface ScreenSessionOptions {
  /** The drafts and projects sent to the model when the session starts. */
  draftContext: SmartCaptureDraftContext
  improveWithAi: boolean
  draftCount: number
  onToolCall: ToolCallHandler
  /** Receives a function that ends the session immediately, or null when it is unmounted. */
  onDisconnectReady: (disconnect: (() => Promise<void>) | null) => void
}

/** Runs a screen assistant session while the component is mounted. */
export function useScreenAssistantSession({
  draftContext,
  improveWithAi,
  draftCount,
  onToolCall,
  onDisconnectReady,
}: ScreenSessionOptions) {
  const {apiFetch} = useAuth()
  const [screen] = useState(() =>
    createScreenAssistantSession({
      clock: systemClock,
      newId: () => deviceCrypto.randomUUID(),
      bridge: screenAssistantBridge,
      liveActivity,
    }),
  )
  const voice = useSmartCaptureVoice({
    apiFetch,
    manualResponseOnVad: true,
    spokenToolFollowup: true,
    buildSessionUpdate: language =>
      buildScreenAssistantSessionUpdate(language, draftContext, improveWithAi),
    onToolCall(name, args, meta) {
      onToolCall(name, args, meta)
      screen.handleToolCall(name)
    },
    onRealtimeActivity: kind => screen.handleActivity(kind),
  })

  const register = useEffectEvent(onDisconnectReady)
  const start = useEffectEvent(() => void screen.start(voice))
  useEffect(() => {
    start()
    register(screen.disconnect)
    return () => {
      screen.dispose()
      register(null)
    }
  }, [screen])
  useEffect(() => screen.setDraftCount(draftCount), [screen, draftCount])
  useEffect(() => {
    if (voice.error !== null) screen.handleVoiceError(voice.error)
  }, [screen, voice.error])

  const view = useSyncExternalStore(screen.subscribe, screen.get, screen.get)
  return {...view, stop: () => screen.stop()}
}
