/*
 * Renders the sheets of the tasks tab, each driven by a part of the model's state. Filters and
 * sorting share `state.panel`, so they can't be open together, while the other sheets are open
 * when their own field is set. Most take a `visible` flag and fallback values for when they are
 * closed. The run sheet is rendered only while there is a run, since its wrapper needs one to look
 * up in the store. Closing goes back through the model.
 */
import {useRouter} from 'expo-router'
import type {TaskRun} from '@/data/model/aiTypes'
import {useDataSelector} from '@/data/context'
import type {Task} from '@/data/types'
import {TaskEditorSheet} from '@/editors/sheets'
import {useTranslation} from '@/i18n/i18n'
import {useToday} from '@/i18n/useToday'
import {lazyComponent} from '@/ui/lazyComponent'
import {TASK_SORT_OPTIONS} from './constants'
import {tasksScreenCopy} from './copy'
import type {TasksScreenModel} from './useTasksScreen'

/**
 * The sheets below are loaded with `import()`, apart from this module's own static imports. The
 * string repeats the component's name, so rename both together.
 */
const AgentsSheet = lazyComponent(() => import('@/agents/AgentsSheet'), 'AgentsSheet')
const TasksFilterSheet = lazyComponent(() => import('./TasksFilterSheet'), 'TasksFilterSheet')
const HelpTaskSheet = lazyComponent(
  () => import('@/agents/taskHelp/HelpTaskSheet'),
  'HelpTaskSheet',
)
const SortSheet = lazyComponent(() => import('@/ui/listTools/SortSheet'), 'SortSheet')
const TaskRunSheet = lazyComponent(() => import('./TaskRunSheet'), 'TaskRunSheet')
const TasksSmartSearchSheet = lazyComponent(
  () => import('./TasksSmartSearchSheet'),
  'TasksSmartSearchSheet',
)

/** The sheets that the tasks tab can open. */
export function TasksSheets({model}: {model: TasksScreenModel}) {
  const router = useRouter()
  const {t} = useTranslation()
  const {state, list, edits} = model
  // A date is suggested for a task only if the editor is opened from the `today` tab. The other
  // tabs pass null.
  const today = useToday()
  // Closes the agents sheet first, so that it isn't still open when the page appears. `path` must
  // not have a query of its own, because `?returnTo` is appended to it. Ids are encoded by the
  // caller: `a/b` becomes `/agents/a%2Fb` and stays one path segment.
  const openAgentPage = (path: string) => {
    model.closeAgents()
    router.push(`${path}?returnTo=tasks-agents`)
  }
  // Visibility is tested against null rather than by truthiness, so a smart search that was opened
  // without a query still shows.
  return (
    <>
      <TaskEditorSheet
        visible={state.editor !== null}
        task={state.editor?.task ?? null}
        defaultScheduledAt={state.tab === 'today' ? today : null}
        workspaces={list.workspaces}
        onClose={model.closeEditor}
        onSubmit={model.submitTask}
        onSubmitSeries={model.submitSeries}
        onDelete={({id}) => edits.deleteTask(id)}
        onComplete={edits.toggleTaskDone}
      />
      <TasksSmartSearchSheet
        visible={state.aiSearchQuery !== null}
        initialQuery={state.aiSearchQuery ?? ''}
        tasks={list.tasks}
        workspaces={list.workspaces}
        onClose={model.closeAiSearch}
        onOpenTask={model.openFoundTask}
      />
      <TasksFilterSheet
        visible={state.panel === 'filters'}
        filters={state.draftFilters}
        onChange={model.draftFilters}
        onApply={model.applyFilters}
        onClose={model.closeFilters}
      />
      <SortSheet
        visible={state.panel === 'sort'}
        title={tasksScreenCopy.sorting}
        options={TASK_SORT_OPTIONS.map(({value, labelKey}) => ({value, label: t(labelKey)}))}
        sort={state.sort}
        onChoose={model.chooseSort}
        onClose={model.closeSort}
      />
      <HelpTaskSheet
        visible={state.help !== null}
        task={state.help?.task ?? null}
        resumeRunId={state.help?.resumeRunId}
        onClose={model.closeHelp}
      />
      {state.run && <RunSheet {...state.run} onClose={model.closeRun} />}
      <AgentsSheet
        visible={state.agents !== null}
        highlightedId={state.agents?.highlightedId ?? null}
        onClose={model.closeAgents}
        onCreate={() => openAgentPage('/agents/new')}
        onOpenAgent={({id}) => openAgentPage(`/agents/${encodeURIComponent(id)}`)}
      />
    </>
  )
}

interface RunSheetProps {
  task: Task
  run: TaskRun
  onClose: () => void
}

/** Reads the run from the store, so that the open sheet shows its progress. */
function RunSheet({task, run: opened, onClose}: RunSheetProps) {
  // Uses the run that the sheet was opened with for as long as the store has none under that id.
  const run = useDataSelector(data => data.taskRunsById[opened.id]) ?? opened
  // The agent is looked up by the run's `agentId`. If it isn't in the store, the task's assigned
  // agent is passed instead, or null if there is none.
  const agent = useDataSelector(data => data.aiAgents.find(({id}) => id === run.agentId))
  return (
    <TaskRunSheet
      task={task}
      run={run}
      agent={agent ?? task.assigneeAgent ?? null}
      onClose={onClose}
    />
  )
}
