import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'
import type {AiAnalysisContext, AiOperation, RealtimeAcknowledgement} from '../types'

export interface AiAnalyses {
  startAiAnalysis: (
    operation: AiOperation,
    context: AiAnalysisContext,
  ) => Promise<RealtimeAcknowledgement>
}

export function createAiAnalyses(core: StoreCore): AiAnalyses {
  return {
    async startAiAnalysis() {
      await core.requireAiConsent()
      throw new Error(dataCopy.errors.analysisPrepareFailed)
    },
  }
}
