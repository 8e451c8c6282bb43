import type {StartupCache} from '@/data/types'
import type {DataValues} from '@/data/context'
import {buildTasksStartupCache} from '@/tasks/tasksStartupCache'
import {buildTodayStartupCache} from '@/today/todayStartupCache'
import {getPlanIfCurrent} from '@/today/todayLists'

/** What the screens show at a start before the account has been read, each under the name it asks by. */
export const buildStartupCache = (data: DataValues, day: Date): StartupCache => ({
  today: buildTodayStartupCache(data, day),
  tasks: buildTasksStartupCache(data, day),
  todayPlan: getPlanIfCurrent(data.todayPlan, day),
})
