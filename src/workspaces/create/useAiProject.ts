import {useEffect, useRef, useState} from 'react'
import {ApiError, getUserFacingMessage} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import {useDataSelector} from '@/data/context'
import type {WorkspaceType} from '@/data/types'
import {useRestoredDraft, useDraftPersistence} from '@/editors/draftPersistence'
import {useFlushSpeech} from '@/editors/useFlushSpeech'
import {showAlert} from '@/platform/alerts'
import {deviceCrypto} from '@/platform/crypto'
import {useKeepAwake} from '@/platform/keepAwake'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useFieldDictation} from '@/voice/useReportSpeech'
import {workspacesCopy} from '../copy'
import {getNextWorkspacePalette} from '../palette'
import {createProposalSubmitter} from './proposalSubmitter'
import {getOccupiedWorkspaceColors, removeIndex, type WorkspaceDraft} from './draft'
import {
  type QuestionAnswers,
  parseWorkspaceCreateResponse,
  toWorkspaceCreateBody,
  type WorkspaceQuestion,
} from './workspaceCreatePayloads'
import type {UnsavedWorkspaceState} from './confirmLeaveWorkspaceCreation'

type Step =
  | {name: 'prompt' | 'processing' | 'creating' | 'proposal'}
  | {name: 'questions'; questions: WorkspaceQuestion[]}
  | {name: 'unclear'; message: string; back: Step}

interface Proposal {
  draft: WorkspaceDraft
  variant: number
  confirm: ReturnType<typeof createProposalSubmitter>
  /**
   * True when the service may already have created the workspace. The draft must then stay unchanged, and
   * can only be submitted again.
   */
  isLocked: boolean
}

interface AiProjectCallbacks {
  /** Called when the workspace has been created. */
  onConfirmed: () => void
  /** Called after `onConfirmed`, when all data has been reloaded. */
  onComplete: () => void
}

export type AiProject = ReturnType<typeof useAiProject>

/** State and actions for creating a workspace with the AI: prompt, questions, proposal, creation. */
export function useAiProject({onConfirmed, onComplete}: AiProjectCallbacks) {
  const {apiFetch} = useAuth()
  const {requestAiConsent} = useAiConsent()
  const workspaces = useDataSelector(data => data.workspaces)
  const refreshAll = useDataSelector(data => data.refreshAll)
  const [step, setStep] = useState<Step>({name: 'prompt'})
  const [prompt, setPrompt] = useState(useRestoredDraft<string>('project-prompt') ?? '')
  useDraftPersistence('project-prompt', () =>
    step.name === 'creating' ? null : prompt.trim() || null,
  )
  const speech = useFieldDictation()
  const [answers, setAnswers] = useState<QuestionAnswers>({})
  const [proposal, setProposal] = useState<Proposal | null>(null)
  useKeepAwake('tandeo-workspace-creation', step.name === 'processing' || step.name === 'creating')
  // False after unmounting: `onComplete` would close a sheet that was opened since.
  const isMounted = useRef(true)
  useEffect(() => {
    isMounted.current = true
    return () => void (isMounted.current = false)
  }, [])
  const {run: runExclusive} = useSingleFlight()

  const sendPrompt = (text: string, givenAnswers?: QuestionAnswers) =>
    runExclusive(async () => {
      const userText = text.trim()
      if (!userText) return
      if (!(await requestAiConsent(TEXT_CONSENT_REQUEST))) return
      setStep({name: 'processing'})
      const occupiedColors = getOccupiedWorkspaceColors(workspaces)
      try {
        const body = JSON.stringify(toWorkspaceCreateBody(userText, givenAnswers, new Date()))
        const reply = await apiFetch('/ai/workspaces/create', {method: 'POST', body})
        const result = parseWorkspaceCreateResponse(reply, occupiedColors)
        if (result.kind === 'questions') {
          setAnswers({})
          setStep({name: 'questions', questions: result.questions})
        } else if (result.kind === 'proposal') {
          const confirm = createProposalSubmitter({
            apiFetch,
            createUuid: () => deviceCrypto.randomUUID(),
            now: Date.now,
          })
          setProposal({draft: result.draft, variant: 0, confirm, isLocked: false})
          setStep({name: 'proposal'})
        } else {
          setStep({name: 'unclear', message: result.message, back: {name: 'prompt'}})
        }
      } catch (error) {
        const {structureFailed, createFailed, noAnswer} = workspacesCopy.ai
        const refusalMessage = givenAnswers ? structureFailed : createFailed
        const message = getUserFacingMessage(
          error,
          error instanceof ApiError ? refusalMessage : noAnswer,
        )
        // "Back" returns to the questions with their answers, so that they can be sent again.
        setStep({name: 'unclear', message, back: step})
      }
    })

  const {isWaiting, runAfterSpeech} = useFlushSpeech(step.name, speech.flushSpeech, () => {
    void sendPrompt(prompt)
  })

  const create = () =>
    runExclusive(async () => {
      if (!proposal) return
      setStep({name: 'creating'})
      if (await proposal.confirm(proposal.draft)) {
        onConfirmed()
        await refreshAll()
        if (isMounted.current) onComplete()
        return
      }
      const {noAckTitle, noAckBody} = workspacesCopy.ai
      showAlert(noAckTitle, noAckBody)
      setProposal({...proposal, isLocked: true})
      setStep({name: 'proposal'})
    })

  /** Runs `act` unless the draft is locked; then shows an alert. */
  const ifUnlocked = (act: (now: Proposal) => void) => {
    if (!proposal) return
    const {confirmFirstTitle, confirmFirstBody} = workspacesCopy.ai
    if (proposal.isLocked) showAlert(confirmFirstTitle, confirmFirstBody)
    else act(proposal)
  }
  const edit = (next: (draft: WorkspaceDraft) => Partial<WorkspaceDraft>) =>
    ifUnlocked(now => setProposal({...now, draft: {...now.draft, ...next(now.draft)}}))

  const getUnsavedState = (): UnsavedWorkspaceState => {
    if (step.name === 'creating') return 'creating'
    return speech.isListening || prompt.trim() !== '' || step.name === 'proposal' ? 'typed' : null
  }

  return {
    step,
    prompt,
    setPrompt,
    isSubmitting: isWaiting,
    reportSpeech: speech.reportSpeech,
    answers,
    setAnswer: (questionId: string, answer: string | readonly string[]) =>
      setAnswers(now => ({...now, [questionId]: answer})),
    draft: proposal?.draft ?? null,
    unsavedState: getUnsavedState(),
    submit: (text?: string) => (text === undefined ? runAfterSpeech() : void sendPrompt(text)),
    submitAnswers: () => void sendPrompt(prompt, answers),
    goBack: () => setStep(step.name === 'unclear' ? step.back : {name: 'prompt'}),
    tryAgain: () => ifUnlocked(() => setStep({name: 'prompt'})),
    create: () => void create(),
    setType: (type: WorkspaceType) => edit(() => ({type, visibility: 'Private'})),
    showNextPalette: () =>
      ifUnlocked(now => {
        const variant = now.variant + 1
        const palette = getNextWorkspacePalette({
          seed: now.draft.name || 'workspace',
          variant,
          occupiedColors: getOccupiedWorkspaceColors(workspaces),
          current: now.draft,
        })
        setProposal({...now, variant, draft: {...now.draft, ...palette}})
      }),
    removeTask: (index: number) =>
      edit(({initialTasks}) => ({initialTasks: removeIndex(initialTasks, index)})),
    removeEvent: (index: number) =>
      edit(({calendarEvents}) => ({calendarEvents: removeIndex(calendarEvents, index)})),
    removeNote: (index: number) => edit(({notes}) => ({notes: removeIndex(notes, index)})),
  }
}
