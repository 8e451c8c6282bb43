import {StyleSheet, View} from 'react-native'
import {agentsCopy} from '@/agents/agentsCopy'
import type {AiAgent} from '@/data/types'
import {UnderlinedTitle} from '@/ui/kit/UnderlinedTitle'
import {AgentsTopActionContent} from './AgentsTopActionContent'
import type {TaskSortKey} from './constants'
import {tasksScreenCopy} from './copy'
import {TaskSearchPanel, type TaskSearchPanelProps} from './TaskSearchPanel'
import {TopActionButton} from './TopActionButton'

interface TasksHeaderProps {
  search: TaskSearchPanelProps
  hasFilters: boolean
  sort: TaskSortKey
  agents: readonly AiAgent[]
  onOpenSearch: () => void
  onOpenFilters: () => void
  onOpenSort: () => void
  /** Without it there is no such button. */
  onOpenAgents?: () => void
}

export function TasksHeader({
  search,
  hasFilters,
  sort,
  agents,
  onOpenSearch,
  onOpenFilters,
  onOpenSort,
  onOpenAgents,
}: TasksHeaderProps) {
  return (
    <View style={styles.header}>
      <UnderlinedTitle>{tasksScreenCopy.title}</UnderlinedTitle>
      <View style={styles.actions}>
        <TopActionButton
          accessibilityLabel={tasksScreenCopy.openSearch}
          icon="search-outline"
          showDot={search.text.trim() !== ''}
          onPress={onOpenSearch}
        />
        <TopActionButton
          accessibilityLabel={tasksScreenCopy.filters}
          icon="filter-outline"
          showDot={hasFilters}
          onPress={onOpenFilters}
        />
        <TopActionButton
          accessibilityLabel={tasksScreenCopy.sorting}
          icon="swap-vertical-outline"
          showDot={sort !== 'date'}
          onPress={onOpenSort}
        />
        {onOpenAgents && (
          <TopActionButton accessibilityLabel={agentsCopy.title} onPress={onOpenAgents}>
            <AgentsTopActionContent agents={agents} />
          </TopActionButton>
        )}
      </View>
      <TaskSearchPanel {...search} />
    </View>
  )
}

const styles = StyleSheet.create({
  header: {
    minHeight: 62,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
    zIndex: 1,
  },
  // Four buttons take 174 points.
  actions: {flexDirection: 'row', gap: 14 / 3},
})
