import {useDataSelector} from '@/data/context'
import type {SyncState} from '@/data/types'
import {SyncStatusBadge} from '../SyncStatusBadge'
import {useCardStyles} from './cardStyles'

export function CardSyncBadge({taskId, sync}: {taskId: string; sync: SyncState}) {
  const styles = useCardStyles()
  const openSyncConflict = useDataSelector(data => data.openSyncConflict)
  return (
    <SyncStatusBadge
      sync={sync}
      onPress={() => openSyncConflict('task', taskId)}
      style={styles.sync}
    />
  )
}
