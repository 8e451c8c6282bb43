import type {SetPageLanguage} from './types'

/** The phone's screen reader finds the language of a text by itself. */
export const setPageLanguage: SetPageLanguage = () => {}
