import type {Opening} from '@/data/cache/opening'
import type {DataValues} from '@/data/context'
import {describeFirstTasks} from '@/tasks/firstTasks'
import {describeFirstToday} from '@/today/firstToday'
import {getPlanOfDay} from '@/today/todayLists'

/** What the screens show at a start before the account has been read, each under the name it asks by. */
export const describeOpening = (data: DataValues, day: Date): Opening => ({
  today: describeFirstToday(data, day),
  tasks: describeFirstTasks(data, day),
  todayPlan: getPlanOfDay(data.todayPlan, day),
})
