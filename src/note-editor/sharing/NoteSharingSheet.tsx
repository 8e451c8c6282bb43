/*
 * Shows the access sheet for a note, deriving the resource and its owner from it and leaving
 * `canManage` for the caller to pass.
 */
import type {Note} from '@/data/types'
import {AccessShareSheet, type AccessShareSheetProps} from './AccessShareSheet'

interface NoteSharingSheetProps extends Omit<
  AccessShareSheetProps,
  'kind' | 'resourceId' | 'resourceTitle' | 'ownerId'
> {
  note: Note
}

export const NoteSharingSheet = ({note, ...rest}: NoteSharingSheetProps) => (
  <AccessShareSheet
    {...rest}
    kind="note"
    resourceId={note.id}
    resourceTitle={note.title}
    ownerId={note.userId}
  />
)
