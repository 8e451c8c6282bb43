import type {DataValues} from '@/data/context'
import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {Workspace} from '@/data/types'
import {buildBuckets, type TimelineRecord, OVERDUE_PREVIEW} from './todayTimeline'
import {canPlanDay, canSuggestNextSteps, type TodayRecords, getTodayRecords} from './todayLists'

/** As many rows as the tallest window can show. */
const FIRST_ROWS = 20

/** The first rows of the Today screen, shown until the store is hydrated. */
export interface TodayStartupCache extends TodayRecords {
  /** Total counts; the lists contain only the first items. */
  counts: {allDay: number; overdue: number}
  workspaces: Workspace[]
  hasProjects: boolean
  canBuildPlan: boolean
  hasNextStepsInput: boolean
}

export function buildTodayStartupCache(data: DataValues, today: Date): TodayStartupCache {
  const {timed, allDay, overdue} = buildBuckets({...getTodayRecords(data, today), now: today})
  const shown: TimelineRecord[] = [
    ...timed,
    ...allDay.slice(0, FIRST_ROWS),
    ...overdue.slice(0, OVERDUE_PREVIEW),
  ]
  const projects = new Set(shown.map(({raw}) => workspaceIdOf(raw)))
  return {
    events: shown.flatMap(({kind, raw}) => (kind === 'event' ? [raw] : [])),
    overdueTasks: [],
    todayTasks: shown.flatMap(({kind, raw}) => (kind === 'task' ? [raw] : [])),
    counts: {allDay: allDay.length, overdue: overdue.length},
    workspaces: data.workspaces.filter(({id}) => projects.has(id)),
    hasProjects: data.workspaces.length > 0,
    canBuildPlan: canPlanDay(data, today),
    hasNextStepsInput: canSuggestNextSteps(data),
  }
}
