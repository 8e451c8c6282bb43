import {createContext, type ReactNode, useContext} from 'react'

export interface FirstEntryPermissionFlow {
  phase: string
  isFirstEntryPermissionFlowActive: boolean
  completeNotifications: () => void
  completeBiometrics: () => void
}

const idle: FirstEntryPermissionFlow = {
  phase: 'idle',
  isFirstEntryPermissionFlowActive: false,
  completeNotifications: () => {},
  completeBiometrics: () => {},
}

const FirstEntryContext = createContext(idle)

export const FirstEntryPermissionFlowProvider = ({children}: {children: ReactNode}) => (
  <FirstEntryContext value={idle}>{children}</FirstEntryContext>
)

export const useFirstEntryPermissionFlow = () => useContext(FirstEntryContext)
