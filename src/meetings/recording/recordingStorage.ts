import {isRecord} from '@/auth/api/errors'
import {readEach} from '@/data/replyFields'
import {createSerialQueue} from '@/platform/createSerialQueue'
import type {KeyValueStore} from '@/platform/types'
import {
  type CallRecordingTarget,
  getRecordingDisplayTitle,
  getRecordingTargetSource,
  getRecordingTargetWorkspaceId,
  type RecoveredTarget,
} from './target'

/** A recording as stored on the device, so that it survives the app's termination. */
export interface StoredRecording {
  uri: string
  startedAt: number
  sessionId: string
  target: RecoveredTarget
  /** The user who made the recording. After a restart, the app offers it only to this user. */
  userId: string
  /**
   * The user's answer whether to save the audio, set once the upload has started. A retry must
   * repeat it, because the service may already have created the note.
   */
  saveAudio?: boolean
}

const ACTIVE_KEY = 'tandeo.call-recording.active.v2'
const WAITING_KEY = 'tandeo.call-recording.waiting.v1'

export function toRecoveredTarget(target: CallRecordingTarget): RecoveredTarget {
  if (target.kind === 'recovered') return target
  const workspaceId = getRecordingTargetWorkspaceId(target)
  return {
    kind: 'recovered',
    source: getRecordingTargetSource(target) === 'calendar' ? 'event' : 'manual',
    title: getRecordingDisplayTitle(target),
    ...(workspaceId && {workspaceId}),
  }
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

function readRecording(value: unknown): StoredRecording | null {
  if (!isRecord(value) || !isRecord(value.target)) return null
  const {uri, startedAt, sessionId, userId, saveAudio} = value
  const {source, title, workspaceId} = value.target
  if (!isText(uri) || !isText(sessionId) || !isText(userId)) return null
  if (typeof startedAt !== 'number' || !Number.isFinite(startedAt)) return null
  if ((source !== 'event' && source !== 'manual') || !isText(title) || !title.trim()) return null
  if (workspaceId !== undefined && typeof workspaceId !== 'string') return null
  const target: RecoveredTarget = {kind: 'recovered', source, title}
  if (workspaceId !== undefined) target.workspaceId = workspaceId
  const recording = {uri, startedAt, sessionId, userId, target}
  return typeof saveAudio === 'boolean' ? {...recording, saveAudio} : recording
}

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null')
  } catch {
    return null
  }
}

export const parseRecoveredRecording = (text: string | null) => readRecording(parse(text))

const enqueueWrite = createSerialQueue()

export function createRecordingStorage(storage: KeyValueStore) {
  const list = async () => readEach(parse(await storage.getItem(WAITING_KEY)), readRecording)
  /** Updates run one at a time, because each writes the whole list. */
  const changeList = (change: (all: StoredRecording[]) => StoredRecording[]): Promise<void> =>
    enqueueWrite(async () => storage.setItem(WAITING_KEY, JSON.stringify(change(await list()))))
  const without = (all: StoredRecording[], sessionId: string) =>
    all.filter(recording => recording.sessionId !== sessionId)
  const getActive = async () => parseRecoveredRecording(await storage.getItem(ACTIVE_KEY))
  const addWaiting = (recording: StoredRecording) =>
    changeList(all => [...without(all, recording.sessionId), recording])
  return {
    /** The recording in progress; with several tabs, the one started last. */
    active: {
      get: getActive,
      async set(recording: StoredRecording) {
        const other = await getActive()
        // If the other tab is terminated, its recording is found in the waiting list.
        if (other && other.sessionId !== recording.sessionId) await addWaiting(other)
        await storage.setItem(ACTIVE_KEY, JSON.stringify(recording))
      },
      /** Does nothing if another tab has started a recording meanwhile. */
      async remove(sessionId: string) {
        if ((await getActive())?.sessionId === sessionId) await storage.removeItem(ACTIVE_KEY)
      },
    },
    /**
     * Recordings that aren't notes yet. May include recordings still in progress in another tab,
     * which has claimed them.
     */
    waiting: {
      list,
      add: addWaiting,
      remove: (sessionId: string) => changeList(all => without(all, sessionId)),
    },
  }
}
