import {useEffect, useMemo, useState} from 'react'
import {ApiError} from '@/auth/api/errors'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {useDataSelector, useStartupCache} from '@/data/context'
import {datePlan} from '@/data/store/overview'
import type {TodayPlan} from '@/data/types'
import {useCompleteTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {requestFailureText} from './aiSheet/requestFailureText'
import {todayCopy} from './copy'
import {type DayPlanSummary, getAppliedPlanId, getAppliedPlanSummary} from './plan/dayPlan'
import {clearTodayPlanDraft, getDraftPlanSummary} from './plan/drafts'
import {getPlanIfCurrent} from './todayLists'

const ignore = () => {}

/** The plan that is applied to the day, and what the screen says of it or of a draft. */
export function useDayPlan(today: Date) {
  const {user} = useAuth()
  const apiFetch = useApiFetchWithTimeout()
  const refreshAll = useDataSelector(data => data.refreshAll)
  const tickDeed = useCompleteTutorialAction()
  const opened = useStartupCache('todayPlan') as TodayPlan | null
  const held = useDataSelector(data => data.todayPlan)
  const stored = opened ?? held
  // What was just applied or deleted shows at once; the store hears of it from the service.
  const [last, setLast] = useState({stored, plan: stored})
  if (last.stored !== stored) setLast({stored, plan: stored})
  const setPlan = (plan: TodayPlan | null) => setLast(({stored: of}) => ({stored: of, plan}))
  const plan = getPlanIfCurrent(last.plan, today)
  // A new object would draw the whole list below it again.
  const summary = useMemo(() => getAppliedPlanSummary(plan), [plan])
  const draft = useDraftSummary(user?.id, today)

  return {
    plan,
    summary: summary ?? draft.summary,
    readDraft: draft.read,
    apply: (applied: TodayPlan) => {
      setPlan(datePlan(applied, today))
      tickDeed('dayPlan')
      draft.read()
      // The device keeps what the store holds, for a start without a connection.
      refreshAll().catch(ignore)
    },
    /** Tells whether the plan is gone, and the user if not. */
    remove: async (): Promise<boolean> => {
      const id = getAppliedPlanId(plan)
      try {
        // It would be back with the next refresh.
        if (plan && !id) throw new Error('The plan has no ID to delete it by')
        if (id) await apiFetch(`/ai-plan/${encodeURIComponent(id)}`, {method: 'DELETE'})
      } catch (error) {
        // Another device may have deleted it before.
        if (!(error instanceof ApiError && error.status === 404)) {
          const {deletePlanFailed, tryAgain} = todayCopy.errors
          showErrorAlert(deletePlanFailed, error, requestFailureText(error, tryAgain))
          return false
        }
      }
      setPlan(null)
      // The plan is gone, whatever becomes of a draft on this device.
      await clearTodayPlanDraft(user?.id).catch(ignore)
      draft.read()
      refreshAll().catch(ignore)
      return true
    },
  }
}

/** Read from the device for each user and day, and again when asked. */
function useDraftSummary(userId: string | undefined, today: Date) {
  const [summary, setSummary] = useState<DayPlanSummary | null>(null)
  const [request, setRequest] = useState(0)
  const day = today.getTime()
  useEffect(() => {
    let isCurrent = true
    getDraftPlanSummary(userId).then(found => {
      if (isCurrent) setSummary(found)
    }, ignore)
    return () => void (isCurrent = false)
  }, [userId, day, request])
  return {summary, read: () => setRequest(last => last + 1)}
}
