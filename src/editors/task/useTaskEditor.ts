import {use, useEffect, useRef, useState} from 'react'
import {getListedAssigneeId, getTaskAssigneePeopleMembers} from '@/agents/taskAssignee'
import {WordedError} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {DataContext, findRecord, useDataSelector} from '@/data/context'
import {isTaskSeriesOccurrence} from '@/data/recurrence/rules'
import type {Task} from '@/data/types'
import {minuteClock} from '@/i18n/minuteClock'
import {showAlert} from '@/platform/alerts'
import {shouldAnimateTaskCompletion} from '@/ui/theme/taskCompletion'
import {afterPaint} from '@/ui/useAfterPaint'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {attempt} from '../attempt'
import {taskEditorCopy} from '../copy'
import {getRecurrenceUiAccess} from '../recurrenceUi'
import {
  buildTaskPayload,
  getSavedTask,
  readReminders,
  type SeriesLimit,
  type TaskForm,
} from './form'
import type {TaskEditorSheetProps} from './sheetProps'
import {useTaskForm} from './useTaskForm'

export type TaskEditor = ReturnType<typeof useTaskEditor>

const ignore = () => {}

export function explainRepeat() {
  const {repeatExistingTitle, repeatExistingBody} = taskEditorCopy.alerts
  showAlert(repeatExistingTitle, repeatExistingBody)
}

function explainSeriesLimit(limit: SeriesLimit) {
  const {alerts} = taskEditorCopy
  if (limit === 'deadline') showAlert(alerts.seriesDeadlineTitle, alerts.seriesDeadlineBody)
  else showAlert(alerts.seriesPriorityTitle, alerts.seriesPriorityBody)
}

const idOf = (saved: unknown, task: Task): string =>
  saved && typeof saved === 'object' && 'id' in saved && typeof saved.id === 'string'
    ? saved.id
    : task.id

/** The editor's form with everything that reads from it or does something with it. */
export function useTaskEditor({
  visible,
  task,
  parentTask = null,
  defaultScheduledAt = null,
  defaultScheduledHasTime = false,
  workspaces,
  onClose,
  onSubmit,
  onSubmitSeries,
  onDelete,
  onComplete,
}: TaskEditorSheetProps) {
  const source = {
    task,
    parentTask,
    defaultScheduledAt,
    defaultScheduledHasTime,
  }
  const {form, filled, change, hasChanges, markSaved, opening, today} = useTaskForm(
    visible,
    source,
    explainSeriesLimit,
  )
  const store = use(DataContext)
  const saved = getSavedTask(task)
  const isOccurrence = isTaskSeriesOccurrence(saved)
  const isCompleted = saved !== null && (Boolean(saved.completedAt) || saved.status === 'completed')
  const repeatAccess = getRecurrenceUiAccess({
    isSeriesOccurrence: isOccurrence,
    hasSimpleRecurrence: form.simpleRecurrence !== null,
  })
  const assignment = useAssignment(visible, form, task, workspaces)

  useStoredReminders(visible ? saved : null, opening, reminders =>
    change({type: 'storedReminders', reminders}),
  )

  // What finishes late must not close a form that was opened meanwhile.
  const latestOpening = useRef(opening)
  useEffect(() => {
    latestOpening.current = opening
  }, [opening])
  const closeThis = (then?: () => void) => {
    if (latestOpening.current !== opening) return
    onClose()
    then?.()
  }

  // The state draws the spinner; the ref stops the second of two quick taps.
  const [work, setWork] = useState<{kind: 'save' | 'delete'; opening: number} | null>(null)
  const workingOn = useRef<number | null>(null)
  // While the sheet leaves the screen, its buttons can still be hit.
  const isFree = () => visible && workingOn.current !== opening
  const begin = (kind: 'save' | 'delete') => {
    workingOn.current = opening
    setWork({kind, opening})
  }
  const end = () => {
    if (workingOn.current === opening) workingOn.current = null
    setWork(now => (now?.opening === opening ? null : now))
  }
  const working = work?.opening === opening ? work.kind : null

  async function submit() {
    const context = {task, parentTask, ...assignment}
    const payload = buildTaskPayload(form, context, new Date(), filled)
    if (isOccurrence && form.isWholeSeries) {
      const {seriesUnavailable, seriesNeedsRule} = taskEditorCopy.alerts
      if (!onSubmitSeries) throw new WordedError(seriesUnavailable)
      if (!payload.recurring) throw new WordedError(seriesNeedsRule)
      if (payload.changes?.length !== 0) await onSubmitSeries(payload)
      return
    }
    if (payload.changes?.length === 0) return
    const result = await onSubmit(payload)
    const agentId = payload.assigneeAgentId
    if (saved && agentId && agentId !== form.agentAtWorkId) {
      // Saving gives a generated occurrence a record, and an id, of its own.
      await assignment.assignTaskAgent(idOf(result, saved), agentId)
    }
  }

  /** Whether the form is safe; if not, the user has been told why. */
  async function saveForm(): Promise<boolean> {
    if (!isFree()) return false
    if (!form.title.trim()) {
      const {titleNeeded, titleNeededBody} = taskEditorCopy.alerts
      showAlert(titleNeeded, titleNeededBody)
      return false
    }
    begin('save')
    const isSaved = await attempt(submit, 'saveFailed')
    // A row counts the time to a reminder from this clock.
    if (isSaved) minuteClock.renew()
    if (isSaved && latestOpening.current === opening) markSaved()
    end()
    return isSaved
  }

  const remove =
    saved && onDelete
      ? () => {
          if (!isFree()) return
          begin('delete')
          void attempt(async () => {
            await Promise.resolve()
            await onDelete(saved)
            // Asked which occurrences to delete, the user may have said none.
            if (!store || !findRecord(store.get(), 'task', saved.id)) closeThis()
          }, 'deleteFailed').then(end)
        }
      : null

  const completion = useCompletion({visible, opening, isCompleted}, async () => {
    if (!saved || !onComplete) return false
    if (hasChanges() && !(await saveForm())) return false
    await onComplete(saved)
    closeThis()
    return true
  })
  const isTicking = completion.isAnimating && !isCompleted

  const save = async () => {
    // The tick saves, too, and closes the editor once.
    if (isTicking) completion.finish()
    else if (await saveForm()) closeThis()
  }

  /** Closes the editor, unless the user would rather keep what that takes away. */
  const leave = (then?: () => void) => {
    // Should saving fail, the text has to be there still.
    if (working === 'save') return
    // Whoever ticked the task and left has ticked it.
    if (isTicking) return completion.finish()
    if (!hasChanges()) return closeThis(then)
    const {discardTitle, discardBody, keepEditing, discard} = taskEditorCopy.alerts
    showAlert(
      discardTitle,
      discardBody,
      [
        {text: keepEditing, style: 'cancel'},
        {text: discard, style: 'destructive', onPress: () => closeThis(then)},
      ],
      {cancelable: true},
    )
  }

  return {
    ...assignment,
    visible,
    opening,
    today,
    form,
    change,
    saved,
    isNew: saved === null,
    isSubtask: saved === null && Boolean(parentTask?.id),
    isOccurrence,
    repeatAccess,
    /** The service can't make a series of a task that it has. */
    canRepeat: saved === null || isOccurrence || repeatAccess.usesSimpleRecurrence,
    isCompleted: isCompleted || completion.isTicked,
    isSaving: working === 'save',
    isDeleting: working === 'delete',
    save: () => void save(),
    remove,
    complete: onComplete ? completion.start : undefined,
    isCompleting: completion.isAnimating,
    finishCompletion: completion.finish,
    leave,
  }
}

/** Who can get the task, and who has it. */
function useAssignment(
  visible: boolean,
  form: TaskForm,
  task: TaskEditorSheetProps['task'],
  workspaces: TaskEditorSheetProps['workspaces'],
) {
  const isNew = getSavedTask(task) === null
  const {workspaceId, assigneeAgentId} = form
  const userId = useAuth().user?.id ?? null
  const accountAgents = useDataSelector(data => data.aiAgents)
  const attachedAgents = useDataSelector(data =>
    workspaceId ? data.aiAgentsByWorkspace[workspaceId] : undefined,
  )
  const assignTaskAgent = useDataSelector(data => data.assignTaskAgent)
  const loadAccountAiAgents = useDataSelector(data => data.loadAccountAiAgents)
  const loadAiAgents = useDataSelector(data => data.loadAiAgents)
  // The sheet comes first. Without an answer, what the store holds already is offered.
  useEffect(() => {
    if (visible) return afterPaint(() => void loadAccountAiAgents().catch(ignore))
  }, [visible, loadAccountAiAgents])
  useEffect(() => {
    if (visible && workspaceId)
      return afterPaint(() => void loadAiAgents(workspaceId).catch(ignore))
  }, [visible, workspaceId, loadAiAgents])

  const workspace = workspaces.find(({id}) => id === workspaceId) ?? null
  const members = workspace?.members ?? []
  const agents = isNew ? [] : attachedAgents?.length ? attachedAgents : accountAgents
  const assigneeId = getListedAssigneeId(form.assigneeId, workspace)
  const member = members.find(({userId: id}) => id === assigneeId)
  const ownAssignee = task?.assignee?.id === assigneeId ? task?.assignee : null
  const ownAgent = task?.assigneeAgent?.id === assigneeAgentId ? task?.assigneeAgent : null
  const hasPeople = getTaskAssigneePeopleMembers(members, userId).length > 0
  return {
    userId,
    workspaces,
    workspace,
    members,
    agents,
    assigneeId,
    assignee: (assigneeId && (member?.user ?? ownAssignee)) || null,
    assigneeAgent:
      (assigneeAgentId && (ownAgent ?? agents.find(({id}) => id === assigneeAgentId))) || null,
    canAssign: accountAgents.length > 0 && (!isNew || hasPeople),
    assignTaskAgent,
  }
}

/** A record can come without its reminders; they are then read once for each opening. */
function useStoredReminders(
  task: Task | null,
  opening: number,
  onRead: (reminders: NonNullable<Task['reminders']>) => void,
) {
  const {apiFetch} = useAuth()
  const stored = task?.reminders
  const missingFor = task && !task.isVirtual && !stored ? task.id : null
  const read = useLatestCallback(onRead)
  useEffect(() => {
    // They may also come with the record itself, from a sync.
    if (stored) read(stored)
  }, [stored, opening, read])
  useEffect(() => {
    if (!missingFor) return
    let isWanted = true
    const stop = afterPaint(() => {
      apiFetch(`/tasks-reminders/task/${encodeURIComponent(missingFor)}`).then(reply => {
        if (isWanted) read(readReminders(reply))
        // They stay unknown, and saving leaves them alone.
      }, ignore)
    })
    return () => {
      isWanted = false
      stop()
    }
  }, [missingFor, opening, apiFetch, read])
}

interface CompletionSource {
  visible: boolean
  opening: number
  isCompleted: boolean
}

/** Ticking shows its animation first; unticking doesn't wait. */
function useCompletion(
  {visible, opening, isCompleted}: CompletionSource,
  /** Whether it came to that. */
  toggle: () => Promise<boolean>,
) {
  const [animatingIn, setAnimatingIn] = useState<number | null>(null)
  const [tickedIn, setTickedIn] = useState<number | null>(null)
  const isRunning = useRef(false)
  const run = () => {
    if (isRunning.current) return
    isRunning.current = true
    const end = (isDone: boolean) => {
      isRunning.current = false
      if (!isDone) setTickedIn(null)
    }
    toggle().then(end, () => end(false))
  }
  const isAnimating = animatingIn === opening
  return {
    isAnimating,
    /** The tick stays while the task is being completed and while the sheet then leaves. */
    isTicked: tickedIn !== null && tickedIn === (visible ? opening : opening - 1),
    start: () => {
      if (isRunning.current || isAnimating) return
      if (shouldAnimateTaskCompletion(isCompleted)) setAnimatingIn(opening)
      else run()
    },
    finish: () => {
      setAnimatingIn(null)
      // Another device may have ticked it meanwhile; toggling would untick it.
      if (isCompleted) return
      setTickedIn(opening)
      run()
    },
  }
}
