import {getUserFacingMessage} from '@/auth/api/errors'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {emptyAiState, type StoreCore} from '../store/core'
import type {Realtime} from '../store/moduleInterfaces'
import {type AiEvents, changeAiState} from './aiEvents'
import {
  aiContextKey,
  type AnalysisEvent,
  type AnalysisStage,
  applyAnalysisEvent,
  readAnalysisEvent,
  sameAiRun,
  removeRuns,
} from './analysisRuns'
import type {AiAnalysisContext, AiAnalysisRun, AiOperation} from '../model/aiTypes'

const OPERATIONS: readonly AiOperation[] = ['overview', 'report', 'plan', 'risks']
const STAGES: readonly AnalysisStage[] = ['progress', 'summary', 'card', 'completed', 'failed']

export function createAiAnalyses(
  core: StoreCore,
  {realtime, events}: {realtime: Realtime; events: AiEvents},
): Pick<DataOperations, 'startAiAnalysis'> {
  /**
   * IDs of unconfirmed requests. The service may have received a failed request, so its retry uses the same
   * ID.
   */
  const pendingRequests = new Map<string, string>()
  core.onReset(() => pendingRequests.clear())
  core.watch(
    () => [core.session().hasAiConsent],
    () => {
      if (!core.session().hasAiConsent) core.updateWithoutPersisting({aiState: emptyAiState()})
    },
  )

  function trackEvent({stage, operation, context, code}: AnalysisEvent) {
    const analyticsProperties = {operation, context_type: context.type}
    if (stage === 'completed') core.deps.capture('ai analysis completed', analyticsProperties)
    if (stage === 'failed') {
      const reason = code ? 'service_error' : 'unknown'
      core.deps.capture('ai analysis failed', {...analyticsProperties, reason})
    }
  }

  for (const operation of OPERATIONS) {
    for (const stage of STAGES) {
      events.on(`ai:${operation}:${stage}`, payload => {
        const event = readAnalysisEvent(operation, stage, payload)
        if (!event || events.isDuplicate(payload)) return
        trackEvent(event)
        changeAiState(core, state => applyAnalysisEvent(state, event))
      })
    }
  }

  /** Replaces the request's run by that of the started job, whose events may already have arrived. */
  function confirm(requestKey: string, jobId: string, queued: AiAnalysisRun) {
    changeAiState(core, ({runsById}) => {
      const known = runsById[jobId]
      const runs = removeRuns(runsById, ({id}) => id === requestKey)
      runs[jobId] = known ?? {...queued, ...runsById[requestKey], id: jobId}
      return {runsById: runs}
    })
  }

  return {
    async startAiAnalysis(operation, {type, ...target}) {
      const context = {type, ...target} as AiAnalysisContext
      await core.requireAiConsent()
      const analyticsProperties = {operation, context_type: type}
      core.deps.capture('ai analysis requested', analyticsProperties)
      const subject = `${operation}:${aiContextKey(context)}`
      const requestId = pendingRequests.get(subject) ?? core.createUuid()
      pendingRequests.set(subject, requestId)
      const requestKey = `request:${requestId}`
      const queued: AiAnalysisRun = {
        id: requestKey,
        operation,
        context,
        status: 'queued',
        phase: dataCopy.phases.context,
        summary: null,
        cards: [],
        error: null,
      }
      changeAiState(core, ({runsById}) => ({
        runsById: {
          ...removeRuns(runsById, run => sameAiRun(run, operation, context)),
          [requestKey]: queued,
        },
      }))
      const isCurrent = core.createFreshnessCheck()
      try {
        const acknowledgement = await realtime.emitAiAck(`ai:${operation}:start`, {
          requestId,
          context:
            context.type === 'workspace'
              ? {type: 'workspace', workspaceId: context.workspaceId}
              : {type: 'today'},
        })
        if (pendingRequests.get(subject) === requestId) pendingRequests.delete(subject)
        if (isCurrent()) confirm(requestKey, acknowledgement.jobId ?? requestKey, queued)
        return acknowledgement
      } catch (error) {
        core.deps.capture('ai analysis request failed', analyticsProperties)
        if (isCurrent()) {
          changeAiState(core, ({runsById}) => ({
            runsById: {
              ...runsById,
              [requestKey]: {
                ...queued,
                ...runsById[requestKey],
                status: 'error',
                phase: null,
                error: getUserFacingMessage(error, dataCopy.errors.analysisPrepareFailed),
              },
            },
          }))
        }
        throw error
      }
    },
  }
}
