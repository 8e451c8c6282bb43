import {View} from 'react-native'
import {useDataSelector} from '@/data/context'
import type {SyncState} from '@/data/types'
import {SyncStatusBadge} from '../SyncStatusBadge'
import {useCardStyles} from './cardStyles'

export function CardSyncBadge({taskId, sync}: {taskId: string; sync: SyncState}) {
  const styles = useCardStyles()
  const openSyncConflict = useDataSelector(data => data.openSyncConflict)
  // `SyncStatusBadge` shows only failures and conflicts, so omit its container otherwise.
  if (sync.status !== 'failed' && sync.status !== 'conflict') return null
  return (
    <View style={styles.sync}>
      <SyncStatusBadge sync={sync} onPress={() => openSyncConflict('task', taskId)} />
    </View>
  )
}
