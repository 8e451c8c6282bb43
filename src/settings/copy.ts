/*
 * Joins the three translations of the settings texts into one object.
 */
import {localizedCopy} from '@/i18n/localizedCopy'
import {en} from './copy/en'
import {es} from './copy/es'
import {ru} from './copy/ru'

export const settingsCopy = localizedCopy({ru, en, es})
