import {useEffect, useMemo, useState} from 'react'
import {ApiError} from '@/auth/api/errors'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {useDataSelector, useStartupCache} from '@/data/context'
import {setPlanDate} from '@/data/store/overview'
import type {TodayPlan} from '@/data/types'
import {useCompleteTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {requestFailureText} from './aiSheet/requestFailureText'
import {todayCopy} from './copy'
import {type DayPlanSummary, getAppliedPlanId, getAppliedPlanSummary} from './plan/dayPlan'
import {clearTodayPlanDraft, getDraftPlanSummary} from './plan/drafts'
import {getPlanIfCurrent} from './todayLists'

const ignore = () => {}

/** The applied day plan, its summary (or the draft's), and the actions to apply and delete it. */
export function useDayPlan(today: Date) {
  const {user} = useAuth()
  const apiFetch = useApiFetchWithTimeout()
  const refreshAll = useDataSelector(data => data.refreshAll)
  const completeTutorialAction = useCompleteTutorialAction()
  const cachedPlan = useStartupCache('todayPlan') as TodayPlan | null
  const storedPlan = useDataSelector(data => data.todayPlan)
  const stored = cachedPlan ?? storedPlan
  // Optimistic update: a plan just applied or deleted is shown until the store's value changes.
  const [last, setLast] = useState({stored, plan: stored})
  if (last.stored !== stored) setLast({stored, plan: stored})
  const setPlan = (plan: TodayPlan | null) => setLast(({stored: of}) => ({stored: of, plan}))
  const plan = getPlanIfCurrent(last.plan, today)
  // Stable reference across renders, so the list below doesn't rerender.
  const summary = useMemo(() => getAppliedPlanSummary(plan), [plan])
  const draft = useDraftSummary(user?.id, today)

  return {
    plan,
    summary: summary ?? draft.summary,
    readDraft: draft.read,
    apply: (applied: TodayPlan) => {
      setPlan(setPlanDate(applied, today))
      completeTutorialAction('dayPlan')
      draft.read()
      // Refresh the store, which persists the plan for an offline start.
      refreshAll().catch(ignore)
    },
    /** Returns whether the plan was deleted; shows an alert on failure. */
    remove: async (): Promise<boolean> => {
      const id = getAppliedPlanId(plan)
      try {
        // Without a delete request the plan would reappear on the next refresh.
        if (plan && !id) throw new Error('The plan has no ID to delete it by')
        if (id) await apiFetch(`/ai-plan/${encodeURIComponent(id)}`, {method: 'DELETE'})
      } catch (error) {
        // 404: another device has already deleted the plan.
        if (!(error instanceof ApiError && error.status === 404)) {
          const {deletePlanFailed, tryAgain} = todayCopy.errors
          showErrorAlert(deletePlanFailed, error, requestFailureText(error, tryAgain))
          return false
        }
      }
      setPlan(null)
      // The plan is deleted on the service, so ignore storage errors.
      await clearTodayPlanDraft(user?.id).catch(ignore)
      draft.read()
      refreshAll().catch(ignore)
      return true
    },
  }
}

/** Reads the draft's summary for the current user and day; `read` reloads it. */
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
