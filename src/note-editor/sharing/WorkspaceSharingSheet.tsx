/*
 * Shows the access sheet for a workspace, taking `canManage` from its capabilities, where a
 * missing value counts as false, so callers can't pass it themselves.
 */
import type {Workspace} from '@/data/types'
import {AccessShareSheet, type AccessShareSheetProps} from './AccessShareSheet'

interface WorkspaceSharingSheetProps extends Omit<
  AccessShareSheetProps,
  'kind' | 'resourceId' | 'resourceTitle' | 'ownerId' | 'canManage'
> {
  workspace: Workspace
}

export const WorkspaceSharingSheet = ({workspace, ...rest}: WorkspaceSharingSheetProps) => (
  <AccessShareSheet
    {...rest}
    kind="workspace"
    resourceId={workspace.id}
    resourceTitle={workspace.name}
    ownerId={workspace.userId}
    canManage={workspace.capabilities?.canManageMembers === true}
  />
)
