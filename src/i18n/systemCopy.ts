import {localizedCopy} from './localizedCopy'
import {en} from './systemCopy/en'
import {es} from './systemCopy/es'
import {ru} from './systemCopy/ru'

/** Texts that belong to no single screen: the session's errors, shared prompts, default titles. */
export const systemCopy = localizedCopy({ru, en, es})
