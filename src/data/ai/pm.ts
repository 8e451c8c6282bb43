import {WordedError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'

/** The assistant's view of one project and of all of them. */
export interface ProjectManager {
  loadPmProjectState: (workspaceId: string) => Promise<void>
  loadPmPortfolioState: () => Promise<void>
  startPmProjectAssessment: (workspaceId: string) => Promise<void>
  startPmPortfolioSummary: () => Promise<void>
}

export function createProjectManager(core: StoreCore): ProjectManager {
  const refuse = async () => {
    await core.requireAiConsent()
    throw new WordedError(dataCopy.aiPm.noResponse)
  }
  return {
    loadPmProjectState: refuse,
    loadPmPortfolioState: refuse,
    startPmProjectAssessment: refuse,
    startPmPortfolioSummary: refuse,
  }
}
