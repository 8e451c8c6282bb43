import {formatRelativeTime} from '../dateTexts'
import type {TrashItem} from './api'
import {trashCopy} from './copy'

export const itemTitle = ({title, kind}: TrashItem): string => title || trashCopy.fallbacks[kind]

/** When it was deleted, and when it goes for good. */
export const trashDateLabels = (deletedAt: string, now = new Date()) => ({
  deletedLabel: trashCopy.deletedAt(formatRelativeTime(new Date(deletedAt), now)),
  purgeLabel: trashCopy.noAutomaticRemoval,
})
