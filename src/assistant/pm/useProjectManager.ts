import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useDataSelector} from '@/data/context'
import type {Workspace} from '@/data/types'
import {useSaveWithTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {useKeepAwake} from '@/platform/keepAwake'
import {aiScreenCopy} from '../copy'

/** The store keeps what failed, and the views show it with the way to try again. */
const quietly = (request: Promise<unknown>) => void request.catch(() => {})

/** Reads what is shown of the projects, and has them judged. */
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
    // The way back from a project that a link has opened leads to all of them.
    if (selectedId === null || !hasPortfolio.current) quietly(loadPmPortfolioState())
    hasPortfolio.current = true
    if (selectedId !== null) quietly(loadPmProjectState(selectedId))
  }, [selectedId, loadPmPortfolioState, loadPmProjectState])

  // Beside projects there is no button to ask for their judgement again.
  const hasFailed = useDataSelector(data => data.aiState.pm.portfolio.status === 'failed')
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  const readAgain = useEffectEvent(() => {
    if (hasFailed) quietly(loadPmPortfolioState())
  })
  useEffect(() => subscribeRealtime('connect', () => readAgain()), [subscribeRealtime])

  const [jobs, setJobs] = useState(0)
  useKeepAwake('tandeo-ai-pm-report', jobs > 0)
  const report = (request: Promise<void>) => {
    setJobs(count => count + 1)
    quietly(request.finally(() => setJobs(count => Math.max(0, count - 1))))
  }

  return {
    retryPortfolio: () => quietly(loadPmPortfolioState()),
    retryProject: (workspaceId: string) => quietly(loadPmProjectState(workspaceId)),
    refreshSummary: () => report(startPmPortfolioSummary()),
    refreshProject: (workspaceId: string) => report(startPmProjectAssessment(workspaceId)),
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
