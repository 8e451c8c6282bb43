import {useEffect, useRef, useState} from 'react'
import {UserFacingError} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {isTaskSeriesOccurrence} from '@/data/recurrence/rules'
import type {Task} from '@/data/types'
import {minuteClock} from '@/i18n/minuteClock'
import {getListedAssigneeId, getTaskAssigneePeopleMembers} from '@/people/taskAssignee'
import {showAlert} from '@/platform/alerts'
import {afterPaint} from '@/ui/useAfterPaint'
import {useTaskCompletionAnimation} from '@/ui/useTaskCompletionAnimation'
import {taskEditorCopy} from '../copy'
import {getRecurrenceUiAccess} from '../recurrenceUi'
import {useEditorActions} from '../useEditorActions'
import {useStoredReminders} from '../useStoredReminders'
import {useFlushSpeech} from '../useFlushSpeech'
import {getSavedTask, type TaskForm} from './taskForm'
import type {TaskFormAction} from './taskFormReducer'
import type {TaskEditorSheetProps} from './sheetProps'
import {buildTaskPayload} from './taskPayload'
import {useTaskForm} from './useTaskForm'
import {useTaskVoice} from './useTaskVoice'

export type TaskEditor = ReturnType<typeof useTaskEditor>

const ignore = () => {}

const idOf = (saved: unknown, task: Task): string =>
  saved && typeof saved === 'object' && 'id' in saved && typeof saved.id === 'string'
    ? saved.id
    : task.id

/** The editor's form state and actions. */
export function useTaskEditor({
  visible,
  task,
  parentTask,
  defaultScheduledAt,
  defaultScheduledHasTime,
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
  const {form, filled, change, applyLoadedValues, hasChanges, markSaved, opening, today} =
    useTaskForm(visible, source)
  const saved = getSavedTask(task)
  const isOccurrence = isTaskSeriesOccurrence(saved)
  const isCompleted = saved !== null && (Boolean(saved.completedAt) || saved.status === 'completed')
  const repeatAccess = getRecurrenceUiAccess({
    isSeriesOccurrence: isOccurrence,
    hasSimpleRecurrence: form.simpleRecurrence !== null,
  })
  const assignment = useAssignment(visible, form, task, workspaces)

  useStoredReminders('task', visible ? saved : null, opening, reminders =>
    applyLoadedValues({type: 'storedReminders', reminders}),
  )
  /** The service can't turn a saved task into a series. */
  const canRepeat = saved === null || isOccurrence || repeatAccess.usesSimpleRecurrence
  const voice = useTaskVoice(visible, {change, canRepeat})
  const {hasPendingSpeech} = voice
  const work = useEditorActions({
    visible,
    opening,
    hasChanges,
    hasPendingSpeech,
    markSaved,
    onClose,
  })
  const {isFree, closeIfStillOpen} = work

  async function submit() {
    const current = saved && work.findCurrent('task', saved)
    const context = {task, current, parentTask, ...assignment}
    const payload = buildTaskPayload(form, context, new Date(), filled)
    if (isOccurrence && form.isWholeSeries) {
      const {seriesUnavailable, seriesNeedsRule} = taskEditorCopy.alerts
      if (!onSubmitSeries) throw new UserFacingError(seriesUnavailable)
      if (!payload.recurring) throw new UserFacingError(seriesNeedsRule)
      if (payload.changes?.length !== 0) await onSubmitSeries(payload)
      return
    }
    if (payload.changes?.length === 0) return
    const result = await onSubmit(payload)
    const agentId = payload.assigneeAgentId
    if (saved && agentId && agentId !== form.agentAtWorkId) {
      // Saving a generated occurrence creates a record with a new ID, so use the ID of the saved task.
      await assignment.assignTaskAgent(idOf(result, saved), agentId)
    }
  }

  /** Resolves with whether the form was saved; a failure is shown in an alert. */
  async function saveForm(): Promise<boolean> {
    if (!isFree()) return false
    if (!form.title.trim()) {
      const {titleNeeded, titleNeededBody} = taskEditorCopy.alerts
      showAlert(titleNeeded, titleNeededBody)
      return false
    }
    const isSaved = await work.run('save', submit)
    // Rows compute the time until a reminder from this clock.
    if (isSaved) minuteClock.renew()
    return isSaved
  }

  const remove =
    saved && onDelete
      ? () => {
          if (isFree()) work.remove('task', saved, () => onDelete(saved))
        }
      : null

  const completion = useCompletion({visible, opening, isCompleted}, async () => {
    if (!saved || !onComplete) return false
    if (hasChanges() && !(await saveForm())) return false
    await onComplete(saved)
    closeIfStillOpen()
    return true
  })
  const isTicking = completion.isAnimating && !isCompleted

  const save = async () => {
    // During the completion animation, finish it: completing the task also saves the form and closes the editor.
    if (isTicking) completion.finish()
    else if (await saveForm()) closeIfStillOpen()
  }

  const {isWaiting, runAfterSpeech} = useFlushSpeech(
    opening,
    voice.flushSpeech,
    (step: 'save' | 'complete') => {
      if (step === 'save') void save()
      else completion.start()
    },
  )

  const leave = (then?: () => void) => {
    // Closing during the completion animation completes the task.
    if (isTicking && !work.isSaving) completion.finish()
    else work.leave(then)
  }

  return {
    ...assignment,
    visible,
    opening,
    today,
    form,
    change: (action: TaskFormAction) => {
      if (action.type === 'change') voice.markFieldsTyped(action.fields, form)
      change(action)
    },
    saved,
    isNew: saved === null,
    isSubtask: saved === null && Boolean(parentTask?.id),
    isOccurrence,
    repeatAccess,
    /** When only one occurrence moves, the series' own rule stays visible. */
    rule: (isOccurrence && !form.isWholeSeries ? filled : form).recurring,
    canRepeat,
    voice: voice.button,
    isCompleted: isCompleted || completion.isTicked,
    isSaving: work.isSaving || isWaiting,
    isDeleting: work.isDeleting,
    save: () => runAfterSpeech('save'),
    remove,
    complete: onComplete && (() => runAfterSpeech('complete')),
    isCompleting: completion.isAnimating,
    finishCompletion: completion.finish,
    leave,
  }
}

/** The task's assignee and the people and agents it can be assigned to. */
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
  // Loads after the sheet has rendered. If loading fails, the agents in the store are offered.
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

interface CompletionSource {
  visible: boolean
  opening: number
  isCompleted: boolean
}

/** Completing plays its animation first; reopening is immediate. */
function useCompletion(
  {visible, opening, isCompleted}: CompletionSource,
  /** Resolves with whether the task was toggled. */
  toggle: () => Promise<boolean>,
) {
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
  const burst = useTaskCompletionAnimation(isCompleted, run, opening)
  return {
    isAnimating: burst.isBursting,
    /** Keeps the check mark while the task is being completed and during the exit animation. */
    isTicked: tickedIn !== null && tickedIn === (visible ? opening : opening - 1),
    start: () => {
      if (!isRunning.current) burst.press()
    },
    finish: () => {
      if (!isCompleted) setTickedIn(opening)
      burst.end()
    },
  }
}
