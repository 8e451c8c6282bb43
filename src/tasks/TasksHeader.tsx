/*
 * Renders the task list's header: a title, the search panel and buttons for search, filters,
 * sorting and, optionally, agents. It keeps no state, so the parent supplies the values and
 * handles each press through a callback. A dot on a button tells the user that its setting
 * currently affects the list.
 */
import {agentsCopy} from '@/agents/agentsCopy'
import type {AiAgent} from '@/data/types'
import {ListHeader} from '@/ui/listTools/ListHeader'
import type {SearchPanelProps} from '@/ui/listTools/SearchPanel'
import {TopActionButton} from '@/ui/listTools/TopActionButton'
import {AgentsTopActionContent} from './AgentsTopActionContent'
import type {TaskSortKey} from './constants'
import {tasksScreenCopy} from './copy'

interface TasksHeaderProps {
  /**
   * `texts` and `testID` are left out because the component sets them itself, after spreading the
   * rest.
   */
  search: Omit<SearchPanelProps, 'texts' | 'testID'>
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
  // The search text is trimmed before the dot is decided, so a search of spaces alone shows none.
  // Sorting by `date` counts as the default, and any other key shows the dot.
  return (
    <ListHeader
      title={tasksScreenCopy.title}
      search={{
        ...search,
        testID: 'tasks',
        texts: {
          search: tasksScreenCopy.searchField,
          placeholder: tasksScreenCopy.searchPlaceholder,
          openAiSearch: tasksScreenCopy.openAiSearch,
          clear: tasksScreenCopy.clearSearch,
        },
      }}
    >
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
    </ListHeader>
  )
}
