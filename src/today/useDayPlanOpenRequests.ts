import {useEffect, useEffectEvent} from 'react'
import {useCreateFlows} from '@/onboarding/CreateFlowsProvider'

/**
 * The last handled request per provider. Module state, so that remounting the screen doesn't handle
 * it again.
 */
const servedRequests = new WeakMap<() => void, number>()

/** Opens the day plan when another screen requests it. */
export function useDayPlanOpenRequests(openPlan: () => void) {
  const {dayPlanRequest, openDayPlan} = useCreateFlows()
  const serve = useEffectEvent(openPlan)
  useEffect(() => {
    if (dayPlanRequest === (servedRequests.get(openDayPlan) ?? 0)) return
    servedRequests.set(openDayPlan, dayPlanRequest)
    serve()
  }, [dayPlanRequest, openDayPlan])
}
