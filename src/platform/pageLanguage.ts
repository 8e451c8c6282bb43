import type {SetPageLanguage} from './types'

/** Not needed on Android, whose screen reader detects the language. */
export const setPageLanguage: SetPageLanguage = () => {}
