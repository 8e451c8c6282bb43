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
import {getOccupiedWorkspaceColors, removeAt} from './draft'
import {createWorkspaceSaver} from './workspaceSaver'

type EditorName = 'task' | 'event'

const DRAFT_KEY = 'project'

/** All that was put together so far. */
interface Work {
  workspace: Partial<Workspace>
  tasks: readonly Partial<Task>[]
  events: readonly Partial<CalendarEvent>[]
  draftCount: number
  phaseForm: PhaseForm | null
}

export type ManualProject = ReturnType<typeof useManualProject>

/** A project that the user puts together, and that is stored all at once. */
export function useManualProject(onDone: () => void) {
  const workspaces = useDataSelector(data => data.workspaces)
  const getOccupied = () => getOccupiedWorkspaceColors(workspaces)
  const found = useRestoredDraft<Work>(DRAFT_KEY)
  const [workspace, setWorkspace] = useState<Partial<Workspace>>(
    () =>
      found?.workspace ?? {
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
  const [tasks, setTasks] = useState(found?.tasks ?? [])
  const [events, setEvents] = useState(found?.events ?? [])
  const [variant, setVariant] = useState(0)
  const [draftCount, setDraftCount] = useState(found?.draftCount ?? 0)
  const [editor, setEditor] = useState<EditorName | null>(null)
  /** The phase that is being filled in. */
  const [phaseForm, setPhaseForm] = useState(found?.phaseForm ?? null)
  const createDraftId = () => {
    setDraftCount(draftCount + 1)
    return `draft-${draftCount}`
  }

  const createWorkspace = useDataSelector(data => data.createWorkspace)
  const updateWorkspace = useDataSelector(data => data.updateWorkspace)
  const createTask = useDataSelector(data => data.createTask)
  const createEvent = useDataSelector(data => data.createEvent)
  // Remembers what a try that failed has stored already.
  const [store] = useState(() =>
    createWorkspaceSaver({createWorkspace, updateWorkspace, createTask, createEvent}),
  )
  const {isBusy: isSaving, run} = useSingleFlight()
  const phases = workspace.phases ?? []
  const isPhaseBegun = Boolean(phaseForm?.title.trim() || phaseForm?.result.trim())
  /** With the phase that is being filled in. */
  const addOpenPhase = () => {
    const whole = phaseForm
      ? {...workspace, phases: addPhase(phases, toPhaseFields(phaseForm), null)}
      : workspace
    setWorkspace(whole)
    setPhaseForm(null)
    return whole
  }
  const canCreate = Boolean(workspace.name?.trim()) && !isSaving
  /** Something that would be missed. */
  const hasWork = Boolean(
    workspace.name ||
    workspace.goal ||
    phases.length ||
    isPhaseBegun ||
    tasks.length ||
    events.length,
  )
  useDraftPersistence(DRAFT_KEY, (): Work | null =>
    hasWork && !isSaving ? {workspace, tasks, events, draftCount, phaseForm} : null,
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
    hasWork,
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
    keepTask: async (payload: TaskEditorPayload) => {
      const task = toTaskChange(payload)
      const {status = TaskStatus.Today, priority = TaskPriority.None} = task
      setTasks([...tasks, {...task, id: createDraftId(), status, priority}])
    },
    removeTask: (place: number) => setTasks(removeAt(tasks, place)),
    keepEvent: async (payload: EventEditorPayload) =>
      setEvents([...events, {...toEventChange(payload), id: createDraftId()}]),
    removeEvent: (place: number) => setEvents(removeAt(events, place)),
    create: () =>
      run(async () => {
        if (!canCreate) return
        try {
          await store({workspace: isPhaseBegun ? addOpenPhase() : workspace, tasks, events})
          onDone()
        } catch (error) {
          showErrorAlert(workspacesCopy.ai.createFailed, error, workspacesCopy.detail.tryAgain)
        }
      }),
  }
}
