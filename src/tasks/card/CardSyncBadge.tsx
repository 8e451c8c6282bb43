import {useDataSelector} from '@/data/context'
import type {SyncState} from '@/data/types'
import {SyncStatusBadge} from '../SyncStatusBadge'

export function CardSyncBadge({taskId, sync}: {taskId: string; sync: SyncState}) {
  const openSyncConflict = useDataSelector(data => data.openSyncConflict)
  return <SyncStatusBadge sync={sync} onPress={() => openSyncConflict('task', taskId)} />
}
