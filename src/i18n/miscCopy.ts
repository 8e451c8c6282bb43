import {localizedCopy} from './localizedCopy'
import {en} from './miscCopy/en'
import {es} from './miscCopy/es'
import {ru} from './miscCopy/ru'

/** Texts of task help, the note editor's blocks and the tutorial's checklist. */
export const miscCopy = localizedCopy({ru, en, es})
