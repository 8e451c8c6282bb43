import {createContext, type ReactNode, useContext, useMemo, useState} from 'react'
import type {SettingsPanelId} from './types'

export interface SettingsSheetRequest {
  panel?: SettingsPanelId
  /** The sheet was opened by the return from Google Calendar's authorization page. */
  googleCalendarCallback?: boolean
  onGoogleCalendarCallbackHandled?: () => void
}

export interface SettingsSheetControls {
  isSettingsOpen: boolean
  openSettings: (request?: SettingsSheetRequest) => void
  closeSettings: () => void
}

const inert: SettingsSheetControls = {
  isSettingsOpen: false,
  openSettings: () => {},
  closeSettings: () => {},
}

const ControlsContext = createContext(inert)
const RequestContext = createContext<SettingsSheetRequest | null>(null)

export function SettingsSheetProvider({children}: {children: ReactNode}) {
  const [request, setRequest] = useState<SettingsSheetRequest | null>(null)
  const isSettingsOpen = request !== null
  // Readers of the controls follow only whether the sheet is open.
  const controls = useMemo(
    () => ({
      isSettingsOpen,
      openSettings: (next: SettingsSheetRequest = {}) => setRequest(next),
      closeSettings: () => setRequest(null),
    }),
    [isSettingsOpen],
  )
  return (
    <ControlsContext value={controls}>
      <RequestContext value={request}>{children}</RequestContext>
    </ControlsContext>
  )
}

export const useSettingsSheet = () => useContext(ControlsContext)

/** What the open sheet was asked for; null while it is closed. */
export const useSettingsRequest = () => useContext(RequestContext)
