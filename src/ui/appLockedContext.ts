import {createContext} from 'react'

/**
 * True while the app is locked. New windows must not open until it is unlocked, since they would cover the
 * lock screen.
 */
export const AppLockedContext = createContext(false)
