/*
 * Renders the tasks tab from one model. useTasksScreen turns the route parameters into state, list
 * data and actions, and both halves of the screen get the result: TaskList draws the header,
 * groups and placeholder, and TasksSheets the sheets over them. Presses call the model's actions,
 * and the changes come back as new props. While tasks load, the list gets no groups, a loading
 * placeholder and no pull to refresh.
 */
import {useLocalSearchParams, useNavigation} from 'expo-router'
import {StyleSheet, View} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {agentsCopy} from '@/agents/copy'
import {useDataSelector} from '@/data/context'
import {OnboardingChecklist} from '@/onboarding/OnboardingChecklist'
import {ErrorBanner} from '@/ui/kit/ErrorBanner'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {ListHeader} from '@/ui/listTools/ListHeader'
import {TopActionButton} from '@/ui/listTools/TopActionButton'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {AgentsTopActionContent} from './AgentsTopActionContent'
import {tasksScreenCopy} from './copy'
import type {TaskGroup} from './listLogic'
import {countFilters} from './screenState'
import {TaskGroupsList} from './TaskGroupsList'
import {TasksEmptyState} from './TasksEmptyState'
import {TasksSheets} from './TasksSheets'
import {TasksTabs} from './TasksTabs'
import {type TasksScreenModel, useTasksScreen} from './useTasksScreen'

export function TasksScreen() {
  // The type argument declares `replaceParams` by hand, as it is the only navigation method needed
  // here.
  const navigation = useNavigation<{replaceParams: (params: object) => void}>()
  const params = useLocalSearchParams()
  const model = useTasksScreen({
    params,
    clear(names: readonly string[]) {
      // Remove the keys, too: with undefined params, the router treats the next URL as the current
      // one.
      const remaining = Object.entries(params).filter(([name]) => !names.includes(name))
      // `replaceParams` swaps the whole set, whereas `setParams` would merge and leave the removed
      // keys in place. With parameters `a` and `b`, `clear(['a'])` leaves just `b`.
      navigation.replaceParams(Object.fromEntries(remaining))
    },
  })
  // Only the side insets are applied here, so the top and bottom ones have to be handled
  // elsewhere.
  return (
    <SafeAreaView edges={['left', 'right']} style={styles.screen}>
      <TaskList model={model} />
      <TasksSheets model={model} />
    </SafeAreaView>
  )
}

/**
 * Passes each child only the values that it renders, so that opening a sheet doesn't rerender the
 * list, which is slow.
 */
function TaskList({model}: {model: TasksScreenModel}) {
  // The tab strip follows `state.tab`, but the groups and the empty state use `shown.tab`, which
  // comes with the list. Keep it so: if the two differ, mixing them would pair one tab's groups
  // with another tab's settings.
  const {state, list, edits, selectTab} = model
  const {shown, isLoading} = list
  const agents = useDataSelector(data => data.aiAgents)
  // Called even while loading, because hooks can't be conditional. The result is withheld from the
  // list below until loading ends.
  const pullRefresh = usePullRefresh(list.refreshTasks)
  return (
    <TaskGroupsList
      groups={isLoading ? noGroups : list.groups}
      currentTab={shown.tab}
      collapsedGroupIds={shown.collapsedGroupIds}
      expandedGroupIds={shown.expandedGroupIds}
      workspaces={list.workspaces}
      onToggleGroup={model.toggleGroup}
      onExpandGroup={model.expandGroup}
      {...edits.cardActions}
      onOpenTask={model.openTask}
      onHelpTask={model.openHelp}
      onOpenHelpRun={model.openHelp}
      header={
        <View style={styles.top}>
          <ListHeader
            copy={tasksScreenCopy}
            testID="tasks"
            search={{
              isOpen: state.panel === 'search',
              text: state.searchText,
              onChangeText: model.typeSearch,
              onClose: model.closeSearch,
              onClear: model.clearSearch,
              onOpenAiSearch: model.openAiSearch,
            }}
            hasFilters={countFilters(state.filters) > 0}
            sort={{
              label: tasksScreenCopy.sorting,
              isChanged: state.sort !== 'date',
              onOpen: model.openSort,
            }}
            onOpenSearch={model.openSearch}
            onOpenFilters={model.openFilters}
          >
            <TopActionButton accessibilityLabel={agentsCopy.title} onPress={model.openAgents}>
              <AgentsTopActionContent agents={agents} />
            </TopActionButton>
          </ListHeader>
          <TasksTabs counts={list.counts} currentTab={state.tab} onSelectTab={selectTab} />
          <OnboardingChecklist />
          {list.error && <ErrorBanner text={list.error} />}
        </View>
      }
      placeholder={
        isLoading ? (
          <TabLoadingState variant="list" />
        ) : (
          <TasksEmptyState
            currentTab={shown.tab}
            hasActiveSearchOrFilters={list.isNarrowed}
            onCreateTask={model.openNewTask}
            onResetFilters={model.resetFilters}
            onShowAll={() => selectTab('all')}
          />
        )
      }
      pullRefresh={isLoading ? undefined : pullRefresh}
    />
  )
}

/**
 * A shared constant keeps the `groups` prop identical from render to render while loading. A
 * literal `[]` in the JSX would be a new array each time and count as a changed prop.
 */
const noGroups: readonly TaskGroup[] = []

const styles = StyleSheet.create({
  screen: {flex: 1},
  top: {paddingBottom: 16, gap: 12, zIndex: 1},
})
