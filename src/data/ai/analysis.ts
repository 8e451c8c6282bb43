import {WordedError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {emptyAiState, type StoreCore} from '../store/core'
import type {AiAnalysisContext, AiOperation, RealtimeAcknowledgement} from '../types'

export interface AiAnalyses {
  startAiAnalysis: (
    operation: AiOperation,
    context: AiAnalysisContext,
  ) => Promise<RealtimeAcknowledgement>
}

export function createAiAnalyses(core: StoreCore): AiAnalyses {
  core.watch(
    () => [core.session().hasAiConsent],
    () => {
      if (!core.session().hasAiConsent) core.updatePassing({aiState: emptyAiState()})
    },
  )
  return {
    async startAiAnalysis() {
      await core.requireAiConsent()
      throw new WordedError(dataCopy.errors.analysisPrepareFailed)
    },
  }
}
