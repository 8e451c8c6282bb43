import {formatRelativeTime} from '../dateTexts'
import type {TrashItem} from './api'
import {trashCopy} from './copy'

export const getTrashItemTitle = ({title, kind}: TrashItem): string =>
  title || trashCopy.fallbacks[kind]

/** Returns the texts for when an item was deleted and when it will be removed permanently. */
export const trashDateLabels = (deletedAt: string, now = new Date()) => ({
  deletedLabel: trashCopy.deletedAt(formatRelativeTime(new Date(deletedAt), now)),
  purgeLabel: trashCopy.noAutomaticRemoval,
})
