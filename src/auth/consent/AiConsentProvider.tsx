import type {ReactNode} from 'react'

export const AiConsentProvider = ({children}: {children: ReactNode}) => children
