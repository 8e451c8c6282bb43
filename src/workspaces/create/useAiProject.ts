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
import {useFieldSpeech} from '@/voice/useReportSpeech'
import {workspacesCopy} from '../copy'
import {getNextWorkspacePalette} from '../palette'
import {createProposalSubmitter} from './proposalSubmitter'
import {getOccupiedWorkspaceColors, removeAt, type WorkspaceDraft} from './draft'
import {
  type QuestionAnswers,
  readCreateReply,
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
  /** The service may have made it already, so it can only be confirmed again as it was. */
  isLocked: boolean
}

interface AiProjectNeeds {
  /** The project is there. */
  onConfirmed: () => void
  /** The same, and everything has been read again. */
  onComplete: () => void
}

export type AiProject = ReturnType<typeof useAiProject>

/** From a sentence by way of some questions to a proposal, and from there to a project. */
export function useAiProject({onConfirmed, onComplete}: AiProjectNeeds) {
  const {apiFetch} = useAuth()
  const {requestAiConsent} = useAiConsent()
  const workspaces = useDataSelector(data => data.workspaces)
  const refreshAll = useDataSelector(data => data.refreshAll)
  const [step, setStep] = useState<Step>({name: 'prompt'})
  const [prompt, setPrompt] = useState(useRestoredDraft<string>('project-prompt') ?? '')
  useDraftPersistence('project-prompt', () =>
    step.name === 'creating' ? null : prompt.trim() || null,
  )
  const speech = useFieldSpeech()
  const [answers, setAnswers] = useState<QuestionAnswers>({})
  const [proposal, setProposal] = useState<Proposal | null>(null)
  useKeepAwake('tandeo-workspace-creation', step.name === 'processing' || step.name === 'creating')
  // One that was closed meanwhile must not close a sheet that was opened since.
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => void (isOpen.current = false)
  }, [])
  const {run: once} = useSingleFlight()

  const ask = (text: string, given?: QuestionAnswers) =>
    once(async () => {
      const userText = text.trim()
      if (!userText) return
      if (!(await requestAiConsent(TEXT_CONSENT_REQUEST))) return
      setStep({name: 'processing'})
      const occupiedColors = getOccupiedWorkspaceColors(workspaces)
      try {
        const body = JSON.stringify(toWorkspaceCreateBody(userText, given, new Date()))
        const reply = await apiFetch('/ai/workspaces/create', {method: 'POST', body})
        const result = readCreateReply(reply, occupiedColors)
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
        const refused = given ? structureFailed : createFailed
        const message = getUserFacingMessage(error, error instanceof ApiError ? refused : noAnswer)
        // The answers stand where they were given, to be sent again.
        setStep({name: 'unclear', message, back: step})
      }
    })

  const {isWaiting, runAfterSpeech} = useFlushSpeech(step.name, speech.flushSpeech, () => {
    void ask(prompt)
  })

  const create = () =>
    once(async () => {
      if (!proposal) return
      setStep({name: 'creating'})
      if (await proposal.confirm(proposal.draft)) {
        onConfirmed()
        await refreshAll()
        if (isOpen.current) onComplete()
        return
      }
      const {noAckTitle, noAckBody} = workspacesCopy.ai
      showAlert(noAckTitle, noAckBody)
      setProposal({...proposal, isLocked: true})
      setStep({name: 'proposal'})
    })

  /** Runs only what can't make a second project. */
  const whenFree = (act: (now: Proposal) => void) => {
    if (!proposal) return
    const {confirmFirstTitle, confirmFirstBody} = workspacesCopy.ai
    if (proposal.isLocked) showAlert(confirmFirstTitle, confirmFirstBody)
    else act(proposal)
  }
  const edit = (next: (draft: WorkspaceDraft) => Partial<WorkspaceDraft>) =>
    whenFree(now => setProposal({...now, draft: {...now.draft, ...next(now.draft)}}))

  const getWork = (): UnsavedWorkspaceState => {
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
    work: getWork(),
    submit: (text?: string) => (text === undefined ? runAfterSpeech() : void ask(text)),
    submitAnswers: () => void ask(prompt, answers),
    goBack: () => setStep(step.name === 'unclear' ? step.back : {name: 'prompt'}),
    tryAgain: () => whenFree(() => setStep({name: 'prompt'})),
    create: () => void create(),
    setType: (type: WorkspaceType) => edit(() => ({type, visibility: 'Private'})),
    showNextPalette: () =>
      whenFree(now => {
        const variant = now.variant + 1
        const palette = getNextWorkspacePalette({
          seed: now.draft.name || 'workspace',
          variant,
          occupiedColors: getOccupiedWorkspaceColors(workspaces),
          current: now.draft,
        })
        setProposal({...now, variant, draft: {...now.draft, ...palette}})
      }),
    removeTask: (place: number) =>
      edit(({initialTasks}) => ({initialTasks: removeAt(initialTasks, place)})),
    removeEvent: (place: number) =>
      edit(({calendarEvents}) => ({calendarEvents: removeAt(calendarEvents, place)})),
    removeNote: (place: number) => edit(({notes}) => ({notes: removeAt(notes, place)})),
  }
}
