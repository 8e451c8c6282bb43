import {i18n} from '@/i18n/i18n'
import {createStore} from '@/platform/createStore'
import type {Clock, KeyValueStore} from '@/platform/types'
import {getUserFacingMessage} from '../api/errors'
import {sendOnce} from '../api/sendOnce'
import type {AuthContextValue} from '../types'
import type {AiConsentContextValue, AiConsentRequest} from './context'
import {CONSENT_SAVE_FAILED} from './consentSaveFailed'

/** Version of the voice consent's text. A new version asks all users again. */
export const AI_VOICE_CONSENT_VERSION = '2026-09-voice-1'

export const voiceConsentStorageKey = (userId: string) =>
  `tandeo.mobile.voice_ai_consent.v1.${userId}`

type ConsentAccount = Pick<AuthContextValue, 'apiFetch' | 'isAuthenticated' | 'mergeUser' | 'user'>

/** The open prompt. There is at most one, whichever feature requests it. */
export interface ConsentPrompt {
  request: AiConsentRequest
  /** Null until the user decides. After that, the sheet is closing. */
  decision: boolean | null
}

interface Answer {
  userId: string | null
  isGiven: boolean
}

export interface ConsentState {
  /** The choice saved since the app started. It overrides the user record, which may be older. */
  choice: Answer | null
  /** The voice consent stored on this device. Null until it has been read. */
  voice: Answer | null
  saving: {userId: string | null; outcome: Promise<void>} | null
  saveError: string | null
  prompt: ConsentPrompt | null
  /** When a voice prompt was last declined. Null once the toast about it is hidden. */
  voiceDeclinedAt: number | null
}

const userIdOf = ({user}: Pick<ConsentAccount, 'user'>) => user?.id ?? null

/** Returns the consents of this account. Answers of another user are ignored. */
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
 * Manages consent to AI. The service stores the account's AI consent, the device its voice consent. One
 * prompt asks for both; later requests join an open prompt.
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

  /** Resolves all pending requests in order. */
  function answerAll(isAllowed: boolean) {
    const waiting = pendingResolvers
    pendingResolvers = []
    waiting.forEach(answer => answer(isAllowed))
  }

  // --- Saving consents

  /**
   * Also updates the user record, which is persisted, so the choice is known at the next start before the
   * service replies.
   */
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

  /** Saves the account's AI consent. While a save is in flight, a second call returns the same promise. */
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

  /** If the device can't store the consent, it is valid until the app restarts. */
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
    // An answer given while the store was being read is newer.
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

  /**
   * Closes the sheet. Requests are resolved only after it has closed, because two sheets can't be open at
   * once.
   */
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

    /** Called when the service rejects a request for lack of consent, whatever this device has stored. */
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

    /** Declines the prompt because its host unmounted. */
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

    /** Sets the signed-in account. When the user changes, pending requests are declined. */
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
    /** For features that need consent. */
    operations,
    /** For the hosts of the prompt. */
    promptOperations,
  }
}

export type AiConsent = ReturnType<typeof createAiConsent>
