import {localizedCopy} from './localizedCopy'
import {en} from './systemCopy/en'
import {es} from './systemCopy/es'
import {ru} from './systemCopy/ru'

/** Texts shared by several screens: session errors, prompts and default titles. */
export const systemCopy = localizedCopy({ru, en, es})
