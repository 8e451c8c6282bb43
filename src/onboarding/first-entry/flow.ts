import {isRecord} from '@/auth/api/errors'
import type {FirstEntryOnboardingState} from '@/auth/types'

const PHASES = ['awaiting-ai', 'notifications', 'biometrics', 'pin', 'training'] as const

/** A user's progress through the first-entry questions on this device. */
export interface FirstEntryFlow {
  version: 2
  phase: (typeof PHASES)[number]
  notificationsCompleted: boolean
  biometricsCompleted: boolean
  pinCompleted?: boolean
}

/** "idle": no open questions; "complete": all were answered since the app started. */
export type FirstEntryFlowPhase = FirstEntryFlow['phase'] | 'idle' | 'complete'

export const getFirstEntryStorageKey = (userId: string) =>
  `tandeo.mobile.first_entry_flow.v2.${userId}`

export const isStoredFlow = (value: unknown): value is FirstEntryFlow =>
  isRecord(value) &&
  value.version === 2 &&
  PHASES.some(phase => phase === value.phase) &&
  typeof value.notificationsCompleted === 'boolean' &&
  typeof value.biometricsCompleted === 'boolean' &&
  (value.pinCompleted === undefined || typeof value.pinCompleted === 'boolean')

const isOneOf = (value: unknown, options: readonly string[]) =>
  typeof value === 'string' && options.includes(value)

export const isFirstEntryOnboardingState = (value: unknown): value is FirstEntryOnboardingState =>
  isRecord(value) &&
  typeof value.version === 'number' &&
  isOneOf(value.training, ['pending', 'show', 'self_guided']) &&
  isRecord(value.device) &&
  isOneOf(value.device.notifications, ['pending', 'enabled', 'skipped', 'denied', 'unavailable']) &&
  isOneOf(value.device.biometrics, ['pending', 'enabled', 'skipped', 'unavailable'])

/** Whether the user has chosen, on any device, to see the tutorial or to skip it. */
export const isTrainingChosen = (state: unknown): boolean =>
  isFirstEntryOnboardingState(state) && state.training !== 'pending'

/** Returns the open steps according to the service; null when there are none. */
export function parseFirstEntryFlow(
  aiProcessingEnabled: unknown,
  state: unknown,
  pinCompleted: boolean,
): FirstEntryFlow | null {
  const flow = {
    version: 2,
    phase: 'awaiting-ai',
    notificationsCompleted: false,
    biometricsCompleted: false,
    pinCompleted,
  } as const
  if (typeof aiProcessingEnabled !== 'boolean') return flow
  if (!isFirstEntryOnboardingState(state)) return null
  const notificationsCompleted = state.device.notifications !== 'pending'
  const biometricsCompleted = state.device.biometrics !== 'pending'
  const device = {...flow, notificationsCompleted, biometricsCompleted}
  if (!notificationsCompleted) return {...device, phase: 'notifications'}
  if (!biometricsCompleted) return {...device, phase: 'biometrics'}
  if (isTrainingChosen(state)) return null
  return {...device, phase: pinCompleted ? 'training' : 'pin'}
}
