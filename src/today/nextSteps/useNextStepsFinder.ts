import {useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {systemClock} from '@/platform/clock'
import {useKeepAwake} from '@/platform/keepAwake'
import {todayAiCopy} from '../aiCopy'
import {askToSignIn} from '../aiSheet/askToSignIn'
import {createNextStepsFinder, type NextStepsFinderOptions} from './nextStepsFinder'
import type {NextStepsSheetProps} from './sheetProps'

/** Creates the finder and resets it each time the sheet opens. */
export function useNextStepsFinder({visible, workspaces, onCreateTask}: NextStepsSheetProps) {
  const {apiFetch, isAuthenticated, startLogin} = useAuth()
  const {requestAiConsent} = useAiConsent()
  const latest: NextStepsFinderOptions = {
    apiFetch,
    isAuthenticated,
    requestAiConsent,
    askToSignIn: () => askToSignIn(todayAiCopy.auth.nextStepsNeedSignIn, startLogin),
    workspaces,
    onCreateTask,
  }
  const [finder] = useState(() => createNextStepsFinder(systemClock, latest))
  useLayoutEffect(() => finder.setOptions(latest))
  useEffect(() => {
    if (visible) finder.open()
  }, [finder, visible])

  const state = useSyncExternalStore(finder.subscribe, finder.get, finder.get)
  const isWorking = state.phase === 'loading' || state.addingTarget !== null
  useKeepAwake('tandeo-today-next-steps', visible && isWorking)
  return {finder, state}
}
