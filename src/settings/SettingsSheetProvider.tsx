import {createContext, type ReactNode, useContext, useMemo, useState} from 'react'
import type {SettingsPanelId} from './types'

export interface SettingsSheetRequest {
  panel?: SettingsPanelId
  /** Set when Google Calendar's authorization page has led back to the app. */
  googleCalendarCallback?: boolean
  onGoogleCalendarCallbackHandled?: () => void
}

export interface SettingsSheetControls {
  isSettingsOpen: boolean
  openSettings: (request?: SettingsSheetRequest) => void
  closeSettings: () => void
}

const noopControls: SettingsSheetControls = {
  isSettingsOpen: false,
  openSettings: () => {},
  closeSettings: () => {},
}

const ControlsContext = createContext(noopControls)
const RequestContext = createContext<SettingsSheetRequest | null>(null)

export function SettingsSheetProvider({children}: {children: ReactNode}) {
  const [request, setRequest] = useState<SettingsSheetRequest | null>(null)
  const isSettingsOpen = request !== null
  // Consumers of the controls rerender only when the sheet opens or closes.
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

/** Returns the options the sheet was opened with, or null while it is closed. */
export const useSettingsSheetOptions = () => useContext(RequestContext)
