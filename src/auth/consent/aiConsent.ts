import {i18n} from '@/i18n/i18n'
import {createStore} from '@/platform/createStore'
import type {Clock, KeyValueStore} from '@/platform/types'
import {getUserFacingMessage} from '../api/errors'
import {sendOnce} from '../api/sendOnce'
import type {AuthContextValue} from '../types'
import type {AiConsentContextValue, AiConsentRequest} from './context'
import {CONSENT_SAVE_FAILED} from './consentSaveFailed'

/** The wording that a voice consent was given to. A new one asks everybody again. */
export const AI_VOICE_CONSENT_VERSION = '2026-09-voice-1'

export const voiceConsentStorageKey = (userId: string) =>
  `tandeo.mobile.voice_ai_consent.v1.${userId}`

type ConsentAccount = Pick<AuthContextValue, 'apiFetch' | 'isAuthenticated' | 'mergeUser' | 'user'>

/** The one question that can be open, whoever asks. */
export interface ConsentPrompt {
  request: AiConsentRequest
  /** Null while the user hasn't decided; afterwards its sheet is closing. */
  decision: boolean | null
}

interface Answer {
  userId: string | null
  isGiven: boolean
}

export interface ConsentState {
  /** What this run has saved for the account; it counts before the user's record. */
  choice: Answer | null
  /** The consent given on this device; null until it has been read. */
  voice: Answer | null
  saving: {userId: string | null; outcome: Promise<void>} | null
  saveError: string | null
  prompt: ConsentPrompt | null
  /** When a voice prompt was last declined; null once the user has been told what that means. */
  voiceDeclinedAt: number | null
}

const userIdOf = ({user}: Pick<ConsentAccount, 'user'>) => user?.id ?? null

/** What holds for this account. Answers carry their user, so nobody is ever shown another's. */
export function readConsent(
  state: ConsentState,
  account: Pick<ConsentAccount, 'isAuthenticated' | 'user'>,
) {
  const userId = userIdOf(account)
  const choice = state.choice?.userId === userId ? state.choice : null
  const isGiven = choice ? choice.isGiven : account.user?.aiProcessingEnabled
  const hasAiConsent = account.isAuthenticated && isGiven === true
  return {
    hasAiConsent,
    hasVoiceConsent: hasAiConsent && state.voice?.userId === userId && state.voice.isGiven,
    isAwaitingAiConsent: account.isAuthenticated && typeof isGiven !== 'boolean',
    isAiConsentSaving: state.saving !== null && state.saving.userId === userId,
  }
}

type StoredConsent = {aiProcessingEnabled?: unknown} | null | undefined

const isVoiceConsentRecord = (text: string | null): boolean =>
  text !== null &&
  (JSON.parse(text) as {version?: unknown} | null)?.version === AI_VOICE_CONSENT_VERSION

/**
 * Asks before anything of the user's goes to a model. The account's consent is kept by the service,
 * the one for voice on this device; both are asked for by one prompt, which later requests join.
 */
export function createAiConsent(device: {keyValueStore: KeyValueStore; clock: Clock}) {
  const {keyValueStore, clock} = device
  let account: ConsentAccount | null = null
  let pendingResolvers: ((isAllowed: boolean) => void)[] = []
  const state = createStore<ConsentState>({
    choice: null,
    voice: null,
    saving: null,
    saveError: null,
    prompt: null,
    voiceDeclinedAt: null,
  })

  const userId = () => account && userIdOf(account)
  const getConsent = () =>
    account ? readConsent(state.get(), account) : {hasAiConsent: false, hasVoiceConsent: false}

  /** Every request waiting for the prompt, in the order in which they came. */
  function answerAll(isAllowed: boolean) {
    const waiting = pendingResolvers
    pendingResolvers = []
    waiting.forEach(answer => answer(isAllowed))
  }

  // --- The answers

  /** The next start knows it from the user's record, long before the service has answered. */
  function setChoice(isGiven: boolean) {
    state.change({choice: {userId: userId(), isGiven}})
    account?.mergeUser({aiProcessingEnabled: isGiven})
  }

  async function sendChoice(owner: string | null, isGiven: boolean): Promise<void> {
    try {
      if (!account) throw new Error()
      const {apiFetch} = account
      const send = sendOnce(apiFetch, {
        async findResult(read) {
          const user = (await read('/users/me')) as StoredConsent
          return user?.aiProcessingEnabled === isGiven && user
        },
      })
      const body = JSON.stringify({aiProcessingEnabled: isGiven})
      const reply = (await send('/users/me', {method: 'PATCH', body})) as StoredConsent
      const stored: unknown = reply?.aiProcessingEnabled
      if (userId() === owner) setChoice(typeof stored === 'boolean' ? stored : isGiven)
    } catch (error) {
      if (userId() === owner)
        state.change({
          saveError: getUserFacingMessage(error, CONSENT_SAVE_FAILED[i18n.resolvedLanguage]),
        })
      throw error
    }
  }

  /** While one save of this user runs, another one shares its outcome. */
  function saveAiConsent(isGiven: boolean): Promise<void> {
    const owner = userId()
    const running = state.get().saving
    if (running?.userId === owner) return running.outcome
    state.change({saveError: null})
    const saving = {
      userId: owner,
      outcome: sendChoice(owner, isGiven).finally(() => {
        if (state.get().saving === saving) state.change({saving: null})
      }),
    }
    state.change({saving})
    return saving.outcome
  }

  /** Holds for the rest of this run even if the device can't keep it. */
  async function storeVoiceConsent(owner: string | null, isGiven: boolean): Promise<void> {
    if (userId() === owner) state.change({voice: {userId: owner, isGiven}})
    if (owner === null) return
    const key = voiceConsentStorageKey(owner)
    const grantedAt = new Date(clock.now()).toISOString()
    try {
      if (isGiven)
        await keyValueStore.setItem(
          key,
          JSON.stringify({version: AI_VOICE_CONSENT_VERSION, grantedAt}),
        )
      else await keyValueStore.removeItem(key)
    } catch {}
  }

  async function loadVoiceConsent(owner: string): Promise<void> {
    let isGiven = false
    try {
      isGiven = isVoiceConsentRecord(await keyValueStore.getItem(voiceConsentStorageKey(owner)))
    } catch {}
    // An answer given while the store was still reading is the newer one.
    if (userId() === owner && state.get().voice === null)
      state.change({voice: {userId: owner, isGiven}})
  }

  // --- The prompt

  function openConsentPrompt(request: AiConsentRequest): Promise<boolean> {
    return new Promise(resolve => {
      pendingResolvers.push(resolve)
      if (!state.get().prompt) state.change({prompt: {request, decision: null}, saveError: null})
    })
  }

  /** Closes the sheet; the answer follows when it has gone, so that the next sheet finds room. */
  function recordPromptDecision(prompt: ConsentPrompt | null, decision: boolean) {
    if (prompt && prompt === state.get().prompt && prompt.decision === null)
      state.change({prompt: {...prompt, decision}})
  }

  function finishPromptDismissal() {
    const decision = state.get().prompt?.decision ?? null
    if (decision === null) return
    state.change({prompt: null})
    answerAll(decision)
  }

  const operations = {
    requestAiConsent: (request: AiConsentRequest = {}): Promise<boolean> =>
      !state.get().prompt && getConsent().hasAiConsent
        ? Promise.resolve(true)
        : openConsentPrompt(request),

    requestVoiceConsent: (request: AiConsentRequest = {}): Promise<boolean> =>
      !state.get().prompt && getConsent().hasVoiceConsent
        ? Promise.resolve(true)
        : openConsentPrompt({
            ...request,
            kind: 'voice',
            voiceMode: request.voiceMode ?? 'realtime',
          }),

    chooseOnboardingAiConsent: saveAiConsent,

    revokeAiConsent: async (): Promise<void> => {
      const owner = userId()
      await saveAiConsent(false)
      await storeVoiceConsent(owner, false)
    },

    /** The service refused: whatever this device believed, there is no consent. */
    markAiConsentMissing: (): void => {
      const owner = userId()
      setChoice(false)
      void storeVoiceConsent(owner, false)
    },
  } satisfies Partial<AiConsentContextValue>

  const promptOperations = {
    allowPendingPrompt: async (): Promise<void> => {
      const {prompt} = state.get()
      const owner = userId()
      if (!prompt) return
      if (!getConsent().hasAiConsent) {
        try {
          await saveAiConsent(true)
        } catch {
          // The sheet stays open and shows why.
          return
        }
      }
      if (prompt.request.kind === 'voice') await storeVoiceConsent(owner, true)
      recordPromptDecision(prompt, true)
    },

    declinePendingPrompt: (): void => {
      const {prompt} = state.get()
      if (prompt?.decision !== null) return
      if (prompt.request.kind === 'voice') state.change({voiceDeclinedAt: clock.now()})
      recordPromptDecision(prompt, false)
    },

    finishPromptDismissal,

    /** The place that showed the prompt has gone, and its sheet with it. */
    abandonPrompt: (target: 'root' | 'settings'): void => {
      const {prompt} = state.get()
      if (!prompt || (prompt.request.promptTarget ?? 'root') !== target) return
      recordPromptDecision(prompt, false)
      finishPromptDismissal()
    },
  }

  return {
    get: state.get,
    subscribe: state.subscribe,

    /** Who is signed in. Nothing that waits for an answer waits across accounts. */
    setAccount: (next: ConsentAccount): void => {
      const isFirst = account === null
      const before = userId()
      account = next
      const owner = userIdOf(next)
      if (!isFirst && owner === before) return
      state.change({choice: null, voice: null, saveError: null, prompt: null})
      answerAll(false)
      if (owner) void loadVoiceConsent(owner)
    },

    hideVoiceDeclined: () => state.change({voiceDeclinedAt: null}),
    /** For whoever needs a consent. */
    operations,
    /** For the places that show the prompt. */
    promptOperations,
  }
}

export type AiConsent = ReturnType<typeof createAiConsent>
