import type {SyncState} from '@/data/types'

export interface SyncStatusBadgeProps {
  sync?: SyncState | null
  /** Only the coloured dot. */
  compact?: boolean
  /** Also shows the states that pass by themselves. */
  showTransient?: boolean
  /** Opens the two versions of a record in conflict. */
  onPress?: () => void
}

export const SyncStatusBadge = (_props: SyncStatusBadgeProps) => null
