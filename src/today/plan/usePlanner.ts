import {useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {useToday} from '@/i18n/useToday'
import {systemClock} from '@/platform/clock'
import {useKeepAwake} from '@/platform/keepAwake'
import {keyValueStore} from '@/platform/keyValue'
import {todayAiCopy} from '../aiCopy'
import {askToSignIn} from '../aiSheet/askToSignIn'
import {createPlanner, type PlannerOptions} from './planner'
import type {TodayPlanSheetProps} from './sheetProps'

/** Creates the planner. The sheet stays mounted while closed. */
export function usePlanner({visible, ...sheet}: TodayPlanSheetProps) {
  const {apiFetch, isAuthenticated, startLogin, user} = useAuth()
  const {requestAiConsent} = useAiConsent()
  const today = useToday().getTime()
  const userId = user?.id
  const latest: PlannerOptions = {
    ...sheet,
    userId,
    apiFetch,
    isAuthenticated,
    requestAiConsent,
    askToSignIn: () => askToSignIn(todayAiCopy.auth.planNeedsSignIn, startLogin),
  }
  const [planner] = useState(() =>
    createPlanner({clock: systemClock, storage: keyValueStore}, latest),
  )
  useLayoutEffect(() => planner.setOptions(latest))
  useEffect(() => {
    if (visible) void planner.open()
  }, [planner, visible, userId])
  useEffect(() => planner.markPastDraftOutdated(), [planner, today])

  const state = useSyncExternalStore(planner.subscribe, planner.get, planner.get)
  useKeepAwake('tandeo-today-plan', visible && (state.step === 'generating' || state.isApplying))
  return {planner, state}
}
