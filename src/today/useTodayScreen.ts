import {useEffect, useMemo, useRef, useState} from 'react'
import {useEventEdits} from '@/calendar/useEventEdits'
import {useOpenEventNote} from '@/calendar/useOpenEventNote'
import {type DataValues, useDataSelector, useStartupCache} from '@/data/context'
import {type CalendarEvent, type Task, TaskStatus} from '@/data/types'
import type {EventEditorPayload, TaskEditorPayload} from '@/editors/types'
import {useTaskCardNow} from '@/i18n/minuteClock'
import {useToday} from '@/i18n/useToday'
import {useTaskEdits} from '@/tasks/useTaskEdits'
import {useInitialTabLoading} from '@/ui/loaders/useInitialTabLoading'
import {useAfterPaint} from '@/ui/useAfterPaint'
import {todayCopy} from './copy'
import type {TodayStartupCache} from './todayStartupCache'
import {buildBuckets, getEventDay} from './todayTimeline'
import {canPlanDay, canSuggestNextSteps, getTodayRecords, getEventItems} from './todayLists'
import {buildTodayRows, type CollapsedSection} from './todayRows'
import {useDayPlan} from './useDayPlan'
import {useDayPlanOpenRequests} from './useDayPlanOpenRequests'

const ignore = () => {}

export type TodayMode = 'today' | 'upcoming'

/** The open sheet or editor; only one at a time. A null record means a new one, dated `at`. */
type Layer =
  | {kind: 'aiMenu' | 'plan' | 'nextSteps'}
  | {kind: 'task'; task: Task | null; at: Date | null}
  | {kind: 'event'; event: CalendarEvent | null; at: Date}
  | {kind: 'help'; task: Task}
  | {kind: 'preparation'; event: CalendarEvent}

export type TodayScreenModel = ReturnType<typeof useTodayScreen>

export function useTodayScreen() {
  const today = useToday()
  const [mode, setMode] = useState<TodayMode>('today')
  const [layer, setLayer] = useState<Layer | null>(null)
  // A sheet may report that it closed after the next one has opened, so close only its own kind.
  const close = (kind: Layer['kind']) => setLayer(open => (open?.kind === kind ? null : open))
  const openPlan = () => setLayer({kind: 'plan'})
  useDayPlanOpenRequests(openPlan)

  const plan = useDayPlan(today)
  const day = useDay(today)
  const taskEdits = useTaskEdits()
  const eventEdits = useEventEdits()
  const openEventNote = useOpenEventNote(todayCopy.errors.eventNoteCreateFailed)
  const refreshAll = useDataSelector(data => data.refreshAll)
  const refreshAfterEdit = useDataSelector(data => data.refreshAfterEdit)
  useRefreshAtMidnight(today, refreshAll)

  const save = async (change: Promise<unknown>) => {
    await change
    refreshAfterEdit()
  }
  const editedTask = layer?.kind === 'task' ? layer.task : null
  const editedEvent = layer?.kind === 'event' ? layer.event : null
  return {
    mode,
    toggleMode: () => setMode(last => (last === 'today' ? 'upcoming' : 'today')),
    layer,
    close,
    day,
    plan,
    refreshAll,
    taskEdits,

    openPlan,
    openNextSteps: () => setLayer({kind: 'nextSteps'}),
    toggleAiMenu: () => setLayer(open => (open?.kind === 'aiMenu' ? null : {kind: 'aiMenu'})),
    deletePlan: async () => {
      if (await plan.remove()) close('plan')
    },

    openNewTask: () => setLayer({kind: 'task', task: null, at: new Date()}),
    submitTask: (payload: TaskEditorPayload) =>
      save(
        taskEdits.save(
          editedTask,
          editedTask ? payload : {...payload, status: payload.status ?? TaskStatus.Today},
        ),
      ),
    submitTaskSeries: (payload: TaskEditorPayload) =>
      save(taskEdits.saveSeries(editedTask, payload)),

    openNewEvent: () => setLayer({kind: 'event', event: null, at: new Date()}),
    submitEvent: (payload: EventEditorPayload) => save(eventEdits.save(editedEvent, payload)),
    submitEventSeries: (payload: EventEditorPayload) =>
      save(eventEdits.saveSeries(editedEvent, payload)),
    deleteEvent: eventEdits.deleteEvent,

    /** Card actions of both modes. */
    taskActions: {
      ...taskEdits.cardActions,
      onHelpTask: (task: Task) => setLayer({kind: 'help', task}),
      onOpenTask: (task: Task) => setLayer({kind: 'task', task, at: null}),
    },
    eventActions: {
      onEdit: (event: CalendarEvent) =>
        setLayer({kind: 'event', event, at: getEventDay(event) ?? new Date()}),
      onPrepareEvent: (event: CalendarEvent) => setLayer({kind: 'preparation', event}),
      onOpenEventNote: openEventNote,
      onDeleteEvent: eventEdits.remove,
    },
  }
}

const isAccountEmpty = ({tasks, events, workspaces}: DataValues) =>
  [tasks, events, workspaces].every(list => list.length === 0)

/** This screen stays mounted, so its updates are deferred until other tabs have painted. */
function useAccount() {
  const startupCache = useStartupCache('today') as TodayStartupCache | null
  const tasks = useDataSelector(data => data.tasks)
  const events = useDataSelector(data => data.events)
  const workspaces = useDataSelector(data => data.workspaces)
  const isEmptyStart = useDataSelector(data => data.isLoading && isAccountEmpty(data))
  const records = useMemo(
    () => ({startupCache, tasks, events, workspaces, isEmptyStart}),
    [startupCache, tasks, events, workspaces, isEmptyStart],
  )
  return useAfterPaint(records)
}

/** The rows of the Today list and the data of their cards. */
function useDay(today: Date) {
  const account = useAccount()
  const {startupCache, isEmptyStart} = account
  const isFirstFrame = useInitialTabLoading()
  const now = useTaskCardNow()
  const [revealed, setRevealed] = useState<ReadonlySet<CollapsedSection>>(new Set())

  const workspaces = startupCache?.workspaces ?? account.workspaces
  // Separate memos, so the update every minute doesn't filter all tasks again.
  const records = useMemo(
    () => account.startupCache ?? getTodayRecords(account, today),
    [account, today],
  )
  const calendarEventItemsById = useMemo(
    () => getEventItems(records.events, workspaces),
    [records, workspaces],
  )
  const rows = useMemo(() => {
    const at = new Date(now)
    const buckets = buildBuckets({...records, now: at})
    return buildTodayRows(buckets, {now: at, revealed, counts: startupCache?.counts})
  }, [records, startupCache, now, revealed])
  return {
    isLoading: !startupCache && (isFirstFrame || isEmptyStart),
    rows,
    calendarEventItemsById,
    workspaces,
    reveal: (part: CollapsedSection) => setRevealed(parts => new Set([...parts, part])),
    hasProjects: startupCache?.hasProjects ?? workspaces.length > 0,
    canBuildPlan: startupCache?.canBuildPlan ?? canPlanDay(account, today),
    hasNextStepsInput: startupCache?.hasNextStepsInput ?? canSuggestNextSteps(account),
  }
}

/** Refreshes the store at midnight, which loads the new day's plan. */
function useRefreshAtMidnight(today: Date, refreshAll: () => Promise<void>) {
  const day = today.getTime()
  const lastDay = useRef(day)
  useEffect(() => {
    if (lastDay.current === day) return
    lastDay.current = day
    refreshAll().catch(ignore)
  }, [day, refreshAll])
}
