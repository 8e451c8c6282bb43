import {localizedCopy} from './localizedCopy'
import {en} from './miscCopy/en'
import {es} from './miscCopy/es'
import {ru} from './miscCopy/ru'

/** Texts of the help with a task, of the note editor's blocks and of the tutorial's checklist. */
export const miscCopy = localizedCopy({ru, en, es})
