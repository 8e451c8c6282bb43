import {useState} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useDataSelector} from '@/data/context'
import {
  type CalendarEvent,
  type Task,
  TaskPriority,
  TaskStatus,
  type Workspace,
  WorkspaceType,
} from '@/data/types'
import {toEventChange} from '@/editors/event/eventChange'
import {toTaskChange} from '@/editors/task/taskChange'
import {useRestoredDraft, useDraftPersistence} from '@/editors/draftPersistence'
import type {EventEditorPayload, TaskEditorPayload} from '@/editors/types'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {workspacesCopy} from '../copy'
import {computePillColors, getNextWorkspacePalette} from '../palette'
import {addPhase} from '../phases/phaseChanges'
import {fillPhaseForm, type PhaseForm, toPhaseFields} from '../phases/phaseForm'
import {getOccupiedWorkspaceColors, removeIndex} from './draft'
import {createWorkspaceSaver} from './workspaceSaver'

type EditorName = 'task' | 'event'

const DRAFT_KEY = 'project'

/** The persisted draft. */
interface WorkspaceFormDraft {
  workspace: Partial<Workspace>
  tasks: readonly Partial<Task>[]
  events: readonly Partial<CalendarEvent>[]
  draftCount: number
  phaseForm: PhaseForm | null
}

export type ManualProject = ReturnType<typeof useManualProject>

/**
 * State and actions for creating a workspace manually. Everything is stored when the user presses "create".
 */
export function useManualProject(onDone: () => void) {
  const workspaces = useDataSelector(data => data.workspaces)
  const getOccupied = () => getOccupiedWorkspaceColors(workspaces)
  const restoredDraft = useRestoredDraft<WorkspaceFormDraft>(DRAFT_KEY)
  const [workspace, setWorkspace] = useState<Partial<Workspace>>(
    () =>
      restoredDraft?.workspace ?? {
        name: '',
        goal: '',
        icon: 'Folder',
        ...computePillColors('workspace', 0, getOccupied()),
        type: WorkspaceType.Personal,
        visibility: 'Private',
        phases: [],
      },
  )
  const change = (next: Partial<Workspace>) => setWorkspace(now => ({...now, ...next}))
  const [tasks, setTasks] = useState(restoredDraft?.tasks ?? [])
  const [events, setEvents] = useState(restoredDraft?.events ?? [])
  const [variant, setVariant] = useState(0)
  const [draftCount, setDraftCount] = useState(restoredDraft?.draftCount ?? 0)
  const [editor, setEditor] = useState<EditorName | null>(null)
  /** The new phase's form; null when it is closed. */
  const [phaseForm, setPhaseForm] = useState(restoredDraft?.phaseForm ?? null)
  const createDraftId = () => {
    setDraftCount(draftCount + 1)
    return `draft-${draftCount}`
  }

  const createWorkspace = useDataSelector(data => data.createWorkspace)
  const updateWorkspace = useDataSelector(data => data.updateWorkspace)
  const createTask = useDataSelector(data => data.createTask)
  const createEvent = useDataSelector(data => data.createEvent)
  // Created once, because it remembers what a failed attempt has already stored.
  const [saveWorkspace] = useState(() =>
    createWorkspaceSaver({createWorkspace, updateWorkspace, createTask, createEvent}),
  )
  const {isBusy: isSaving, run} = useSingleFlight()
  const phases = workspace.phases ?? []
  const isPhaseBegun = Boolean(phaseForm?.title.trim() || phaseForm?.result.trim())
  /** Adds the phase that is being edited and returns the workspace with it. */
  const addOpenPhase = () => {
    const withPhase = phaseForm
      ? {...workspace, phases: addPhase(phases, toPhaseFields(phaseForm), null)}
      : workspace
    setWorkspace(withPhase)
    setPhaseForm(null)
    return withPhase
  }
  const canCreate = Boolean(workspace.name?.trim()) && !isSaving
  /** Whether there is unsaved input. */
  const hasUnsavedInput = Boolean(
    workspace.name ||
    workspace.goal ||
    phases.length ||
    isPhaseBegun ||
    tasks.length ||
    events.length,
  )
  useDraftPersistence(DRAFT_KEY, (): WorkspaceFormDraft | null =>
    hasUnsavedInput && !isSaving ? {workspace, tasks, events, draftCount, phaseForm} : null,
  )
  return {
    workspace,
    change,
    phases,
    tasks,
    events,
    editor,
    open: (name: EditorName) => setEditor(name),
    closeEditor: () => setEditor(null),
    isSaving,
    canCreate,
    hasUnsavedInput,
    showNextPalette: () => {
      setVariant(variant + 1)
      change(
        getNextWorkspacePalette({
          seed: workspace.name || 'workspace',
          variant: variant + 1,
          occupiedColors: getOccupied(),
          current: workspace,
        }),
      )
    },
    phaseForm,
    openPhase: () => setPhaseForm(fillPhaseForm(null, phases.length)),
    changePhase: (next: Partial<PhaseForm>) => setPhaseForm(now => now && {...now, ...next}),
    closePhase: () => setPhaseForm(null),
    addPhase: () => void addOpenPhase(),
    addTask: async (payload: TaskEditorPayload) => {
      const task = toTaskChange(payload)
      const {status = TaskStatus.Today, priority = TaskPriority.None} = task
      setTasks([...tasks, {...task, id: createDraftId(), status, priority}])
    },
    removeTask: (index: number) => setTasks(removeIndex(tasks, index)),
    addEvent: async (payload: EventEditorPayload) =>
      setEvents([...events, {...toEventChange(payload), id: createDraftId()}]),
    removeEvent: (index: number) => setEvents(removeIndex(events, index)),
    create: () =>
      run(async () => {
        if (!canCreate) return
        try {
          await saveWorkspace({workspace: isPhaseBegun ? addOpenPhase() : workspace, tasks, events})
          onDone()
        } catch (error) {
          showErrorAlert(workspacesCopy.ai.createFailed, error, workspacesCopy.detail.tryAgain)
        }
      }),
  }
}
