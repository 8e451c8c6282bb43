import {useEffect} from 'react'
import {announce} from '@/platform/announce'
import {EmptyState} from '../kit/EmptyState'
import type {IoniconName} from '../kit/Ionicon'
import {type EmptyStateAction, EmptyStateActions} from '../kit/EmptyStateActions'

interface ListEmptyStateProps {
  /** Whether a search or filters hide all items. */
  isFiltered: boolean
  copy: {
    emptyFiltered: string
    emptyFilteredHint: string
    emptyAllHint: string
    resetFilters: string
  }
  icon: Parameters<typeof EmptyState>[0]['icon']
  title: string
  create: {label: string; filteredIcon: IoniconName; onPress: () => void}
  /** Set if another tab may have items. */
  showAll?: EmptyStateAction
  onResetFilters: () => void
}

/** Shown when a list has no rows. */
export function ListEmptyState({
  isFiltered,
  copy,
  icon,
  title,
  create: {filteredIcon, ...create},
  showAll,
  onResetFilters,
}: ListEmptyStateProps) {
  const {emptyFiltered} = copy
  useEffect(() => {
    // Announced to screen reader users, whose focus is in the search field.
    if (isFiltered) announce(emptyFiltered)
  }, [isFiltered, emptyFiltered])
  return isFiltered ? (
    <EmptyState
      icon="magnify"
      title={emptyFiltered}
      text={copy.emptyFilteredHint}
      action={
        <EmptyStateActions
          primary={{label: copy.resetFilters, icon: 'refresh-outline', onPress: onResetFilters}}
          secondary={[{...create, icon: filteredIcon}]}
        />
      }
    />
  ) : (
    <EmptyState
      icon={icon}
      title={title}
      text={copy.emptyAllHint}
      action={
        <EmptyStateActions
          primary={{...create, icon: 'add'}}
          secondary={showAll ? [showAll] : []}
        />
      }
    />
  )
}
