import {createContext} from 'react'

/** True while a lock covers the app: a window that would open above it waits until it has gone. */
export const AppLockedContext = createContext(false)
