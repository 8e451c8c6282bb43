import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {CallOccurrence} from './calls'
import {callRecordingCopy} from './copy'

export interface RecoveredTarget {
  kind: 'recovered'
  source: 'event' | 'manual'
  title: string
  workspaceId?: string
}

/** What is being recorded. */
export type CallRecordingTarget =
  | {kind: 'event'; call: CallOccurrence}
  | {kind: 'manual'}
  | RecoveredTarget

/** Returns the note's title. Without one the service generates it. */
export const getUploadTitle = (target: CallRecordingTarget): string | undefined =>
  target.kind === 'event'
    ? target.call.event.title
    : target.kind === 'recovered'
      ? target.title
      : undefined

export const getRecordingDisplayTitle = (target: CallRecordingTarget): string =>
  getUploadTitle(target)?.trim() || callRecordingCopy.defaultTitle

export const getRecordingTargetSource = (target: CallRecordingTarget): 'calendar' | 'manual' =>
  target.kind === 'event' || (target.kind === 'recovered' && target.source === 'event')
    ? 'calendar'
    : 'manual'

export function getRecordingTargetWorkspaceId(target: CallRecordingTarget): string | undefined {
  if (target.kind === 'recovered') return target.workspaceId
  if (target.kind === 'manual') return undefined
  return workspaceIdOf(target.call.event) || undefined
}
