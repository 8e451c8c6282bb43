import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useDataSelector} from '@/data/context'
import type {Workspace} from '@/data/types'
import {useSaveWithTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {useKeepAwake} from '@/platform/keepAwake'
import {aiScreenCopy} from '../copy'

/** Ignores errors, because the store keeps them and the views show them with a retry button. */
const ignoreErrors = (request: Promise<unknown>) => void request.catch(() => {})

/** Loads the data of the AI project manager and starts its assessments. */
export function useProjectManager(selectedId: string | null) {
  const loadPmPortfolioState = useDataSelector(data => data.loadPmPortfolioState)
  const loadPmProjectState = useDataSelector(data => data.loadPmProjectState)
  const startPmPortfolioSummary = useDataSelector(data => data.startPmPortfolioSummary)
  const startPmProjectAssessment = useSaveWithTutorialAction(
    'projectReview',
    useDataSelector(data => data.startPmProjectAssessment),
  )
  const updateWorkspace = useDataSelector(data => data.updateWorkspace)

  const hasPortfolio = useRef(false)
  useEffect(() => {
    // Also load the portfolio when a link opens a project directly, because “back” leads to the
    // list.
    if (selectedId === null || !hasPortfolio.current) ignoreErrors(loadPmPortfolioState())
    hasPortfolio.current = true
    if (selectedId !== null) ignoreErrors(loadPmProjectState(selectedId))
  }, [selectedId, loadPmPortfolioState, loadPmProjectState])

  // The list of projects has no retry button, so load it again after a reconnect.
  const hasFailed = useDataSelector(data => data.aiState.pm.portfolio.status === 'failed')
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  const retryPortfolio = useEffectEvent(() => {
    if (hasFailed) ignoreErrors(loadPmPortfolioState())
  })
  useEffect(() => subscribeRealtime('connect', () => retryPortfolio()), [subscribeRealtime])

  const [jobs, setJobs] = useState(0)
  useKeepAwake('tandeo-ai-pm-report', jobs > 0)
  const runReport = (request: Promise<void>) => {
    setJobs(count => count + 1)
    ignoreErrors(request.finally(() => setJobs(count => Math.max(0, count - 1))))
  }

  return {
    retryPortfolio: () => ignoreErrors(loadPmPortfolioState()),
    retryProject: (workspaceId: string) => ignoreErrors(loadPmProjectState(workspaceId)),
    refreshSummary: () => runReport(startPmPortfolioSummary()),
    refreshProject: (workspaceId: string) => runReport(startPmProjectAssessment(workspaceId)),
    setAutoPm: async ({id, autoMode: before = false}: Workspace, autoMode: boolean) => {
      try {
        await updateWorkspace({id, autoMode})
      } catch (error) {
        await updateWorkspace({id, autoMode: before}).catch(() => {})
        showErrorAlert(aiScreenCopy.errors.pmSettings, error)
      }
    },
  }
}
