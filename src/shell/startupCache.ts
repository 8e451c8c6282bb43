import type {StartupCache} from '@/data/types'
import type {DataValues} from '@/data/context'
import {buildTasksStartupCache} from '@/tasks/tasksStartupCache'
import {buildTodayStartupCache} from '@/today/todayStartupCache'
import {getPlanIfCurrent} from '@/today/todayLists'

/** Builds the data that the first screens show at the next start until the store is hydrated, by screen. */
export const buildStartupCache = (data: DataValues, day: Date): StartupCache => ({
  today: buildTodayStartupCache(data, day),
  tasks: buildTasksStartupCache(data, day),
  todayPlan: getPlanIfCurrent(data.todayPlan, day),
})
