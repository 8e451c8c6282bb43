import {useEffect, useEffectEvent} from 'react'
import {useCreateFlows} from '@/onboarding/CreateFlowsProvider'

/** By provider: a request that was served stays served when the screen is mounted anew. */
const servedRequests = new WeakMap<() => void, number>()

/** Other screens ask for the day plan. */
export function useDayPlanOpenRequests(openPlan: () => void) {
  const {dayPlanRequest, openDayPlan} = useCreateFlows()
  const serve = useEffectEvent(openPlan)
  useEffect(() => {
    if (dayPlanRequest === (servedRequests.get(openDayPlan) ?? 0)) return
    servedRequests.set(openDayPlan, dayPlanRequest)
    serve()
  }, [dayPlanRequest, openDayPlan])
}
