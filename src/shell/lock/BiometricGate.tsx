import type {ReactNode} from 'react'

export const BiometricGate = ({children}: {children: ReactNode}) => children
