/*
 * Creates, edits and deletes workspaces for the signed-in user. Creates and edits change the store
 * at once and leave the request to the outbox, so they work offline; deletes are handed to the
 * delete operations. Creating from text is the exception: it needs consent and two direct
 * requests, one for a draft and one to confirm it, and the store changes only after the second
 * reply. Operations that wait use a freshness check, so that a late reply isn't stored when it no
 * longer applies.
 */
import {UserFacingError} from '@/auth/api/errors'
import {createIdempotencyKey, idempotencyHeaders} from '@/auth/api/sendOnce'
import {AI_TIMEOUT_MS} from '@/auth/api/timeout'
import {getApiLocale, getDeviceTimeZone} from '@/i18n/locale'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {isLocalId} from '../model/syncState'
import {buildWorkspaceUpdatePayload} from '../model/writeBodies'
import {hasValidRemoteEntityId} from '../flush/send'
import {normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import {
  filterLocallyDeletedEventSeries,
  filterLocallyDeletedTaskSeries,
} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import {type CalendarEvent, type Note, type Task, type Workspace, WorkspaceType} from '../types'
import type {DeleteOperations} from './deletes'
import type {Outbox} from '../outbox/queue'

type WorkspaceOperations = Pick<
  DataOperations,
  'createWorkspace' | 'updateWorkspace' | 'deleteWorkspace' | 'createWorkspaceFromText'
>

/**
 * `||` replaces blank names and empty icons with defaults, whereas `??` keeps an empty string in
 * fields such as `color`. `productivityStrategy` is left out entirely when it isn't set.
 */
const buildWorkspaceCreatePayload = (workspace: Partial<Workspace>) => ({
  name: workspace.name?.trim() || dataCopy.defaults.newWorkspace,
  goal: workspace.goal?.trim() ?? '',
  type: workspace.type ?? WorkspaceType.Personal,
  icon: workspace.icon || 'Folder',
  visibility: workspace.visibility ?? 'Private',
  color: workspace.color ?? '#3565d8',
  bgColor: workspace.bgColor ?? '#e7eefc',
  borderColor: workspace.borderColor ?? '#bfd0ff',
  phases: workspace.phases ?? [],
  ...(workspace.productivityStrategy && {productivityStrategy: workspace.productivityStrategy}),
})

/** The service's response to a workspace described in the user's words. */
interface WorkspaceCreateReply {
  /**
   * Only 'ready_for_preview' leads on to the confirmation; any other value, or none, ends in an
   * error message.
   */
  status?: string
  /**
   * Sent back unchanged in the confirmation, so its shape doesn't matter here.
   */
  workspaceDraft?: unknown
  redirectMessage?: string | null
  message?: string | null
  reason?: string | null
  error?: string | null
}

/** Returns the message for the user when no workspace was created. */
export function getWorkspaceCreateErrorMessage(reply: WorkspaceCreateReply | undefined): string {
  const copy = dataCopy.workspaceCreate
  // `||` also skips empty strings, so a reply with `message: ''` and `reason: 'No boats'` gives
  // 'No boats'. Unknown statuses and a missing reply reach the default.
  switch (reply?.status) {
    case 'needs_clarification':
      return copy.needsClarification
    case 'not_workspace_request':
      return reply.redirectMessage || copy.notWorkspaceRequest
    case 'blocked':
      return reply.message || reply.reason || copy.blocked
    case 'unavailable':
      return reply.message || reply.error || copy.unavailable
    default:
      return copy.failed
  }
}

/**
 * The lists may be missing or null; `storeCreatedWorkspace` treats both as empty.
 */
interface CreatedWorkspaceReply {
  workspace?: Workspace
  initialTasks?: Task[] | null
  calendarEvents?: CalendarEvent[] | null
  notes?: Note[] | null
}

/** Adds records to the list, replacing those with the same IDs. */
function replaceRecordsById<Item extends {id: string}>(
  current: readonly Item[],
  added: readonly Item[],
) {
  const ids = new Set(added.map(({id}) => id))
  // Replaced records move to the end: `[a, b]` with a new `a` becomes `[b, a]`.
  return [...current.filter(({id}) => !ids.has(id)), ...added]
}

export function createWorkspaceOperations(
  core: StoreCore,
  {outbox, deletes}: {outbox: Outbox; deletes: DeleteOperations},
): WorkspaceOperations {
  const find = (id: string) => core.get().workspaces.find(workspace => workspace.id === id)

  // Stores what the service created in a single update, so that tasks, events and notes never
  // appear without their workspace. The records are already on the service, so nothing goes to the
  // outbox.
  function storeCreatedWorkspace(workspace: Workspace, created: CreatedWorkspaceReply) {
    const initialTasks = created.initialTasks ?? []
    const calendarEvents = created.calendarEvents ?? []
    const notes = created.notes ?? []
    for (const {id, updatedAt} of initialTasks)
      core.writeTracker.confirmWrite('task', id, updatedAt)
    for (const {id, updatedAt} of calendarEvents)
      core.writeTracker.confirmWrite('event', id, updatedAt)
    for (const {id, updatedAt} of notes) core.writeTracker.confirmWrite('note', id, updatedAt)
    core.writeTracker.confirmWrite('workspace', workspace.id, workspace.updatedAt)
    // The workspace goes first, and a copy with the same ID is removed so that it isn't listed
    // twice. Tasks and events of series deleted on this device are filtered out, or they would
    // come back. For an empty list the spread adds no key, which leaves that part of the state
    // alone.
    core.update(state => ({
      workspaces: [workspace, ...state.workspaces.filter(({id}) => id !== workspace.id)],
      ...(initialTasks.length > 0 && {
        tasks: replaceRecordsById(
          state.tasks,
          filterLocallyDeletedTaskSeries(
            initialTasks.map(normalizeTaskRecurrenceMetadata),
            state.localSeriesTombstones,
          ),
        ),
      }),
      ...(calendarEvents.length > 0 && {
        events: replaceRecordsById(
          state.events,
          filterLocallyDeletedEventSeries(calendarEvents, state.localSeriesTombstones),
        ),
      }),
      ...(notes.length > 0 && {notes: replaceRecordsById(state.notes, notes.map(core.withSynced))}),
    }))
  }

  return {
    async createWorkspace(input) {
      core.requireAuthenticated()
      const payload = buildWorkspaceCreatePayload(input)
      const now = core.nowIso()
      // Built from the same payload that is queued below, so the defaults the user sees are those
      // that are sent.
      const workspace = core.withLocalSync<Workspace>(
        {
          ...payload,
          id: core.createLocalId('workspace'),
          userId: core.userId ?? undefined,
          createdAt: now,
          updatedAt: now,
        },
        'local',
      )
      core.update(({workspaces}) => ({workspaces: [workspace, ...workspaces]}))
      outbox.enqueueChange('workspace', 'create', workspace.id, {payload})
      core.deps.capture('workspace created', {
        workspace_type: payload.type,
        visibility: payload.visibility,
        phase_count: payload.phases.length,
        has_productivity_strategy: Boolean(payload.productivityStrategy),
      })
      return workspace
    },

    async updateWorkspace(change) {
      core.requireAuthenticated()
      const {id} = change
      const payload = buildWorkspaceUpdatePayload(change)
      // Throws for users who may not edit, so it has to come before the store and the outbox are
      // changed.
      core.assertWorkspaceCanEdit(id)
      // Read before the update below, since `phasesBefore` needs the phases as they were.
      const stored = find(id)
      // `stored` is undefined when the workspace was deleted while a screen still shows it. The
      // result then holds little more than the changed fields, and the `map` below finds no record
      // to replace.
      const workspace = core.withLocalSync(
        {...(stored as Workspace), ...payload, id, updatedAt: core.nowIso()},
        'local',
      )
      core.update(({workspaces}) => ({
        workspaces: workspaces.map(one => (one.id === id ? workspace : one)),
      }))
      // Nothing is sent for a workspace that was deleted before its create was sent.
      const isStillNeeded = !isLocalId(id) || core.get().outbox.some(({localId}) => localId === id)
      if (isStillNeeded) {
        // `phasesBefore` goes along only when the edit contains phases. With it, changes made here
        // can be told apart from phases that were merely read.
        outbox.enqueueChange('workspace', 'update', id, {
          payload: payload as Record<string, unknown>,
          recordName: workspace.name,
          ...(payload.phases && {phasesBefore: stored?.phases}),
        })
      }
      return workspace
    },

    async deleteWorkspace(id) {
      core.requireAuthenticated()
      const workspace = find(id)
      // An unknown ID, such as that of a workspace already deleted, is ignored without an error.
      if (!workspace) return
      core.assertWorkspaceCanEdit(id)
      deletes.deleteRecord('workspace', workspace, dataCopy.toasts.workspaceDeleted)
    },

    async createWorkspaceFromText(text) {
      core.requireAuthenticated()
      // Taken before the consent prompt, because the session may change while the user decides. In
      // that case the text isn't sent.
      const isCurrent = core.createFreshnessCheck()
      await core.requireAiConsent()
      if (!isCurrent()) throw new UserFacingError(dataCopy.auth.signInToEdit)
      // Not retried automatically, since the service may not support idempotency keys and create a second workspace.
      const post = (path: string, body: object, headers?: Record<string, string>) =>
        core.request(path, {
          method: 'POST',
          headers,
          body: JSON.stringify(body),
          timeoutMs: AI_TIMEOUT_MS,
        })
      const draft = (await post('/ai/workspaces/create', {
        userText: text,
        locale: getApiLocale(),
        timezone: getDeviceTimeZone(),
        now: core.nowIso(),
      })) as WorkspaceCreateReply | undefined
      // Covers an empty reply too. Nothing has been confirmed at this point, so the user can
      // simply change the text and try again.
      if (draft?.status !== 'ready_for_preview') {
        throw new UserFacingError(getWorkspaceCreateErrorMessage(draft))
      }
      const created = (await post(
        '/ai/workspaces/create/confirm',
        {workspaceDraft: draft.workspaceDraft},
        idempotencyHeaders(createIdempotencyKey('workspace-confirm', core.createUuid)),
      )) as CreatedWorkspaceReply | undefined
      const workspace = created?.workspace
      // A reply without a usable ID doesn't count as success, because records are stored and found
      // by ID.
      if (!hasValidRemoteEntityId(workspace)) {
        throw new UserFacingError(dataCopy.errors.createNotConfirmed)
      }
      // When the check fails, the caller still gets the workspace, since the service has created
      // it, but the store stays as it is. `created` can't be undefined here, because a workspace
      // with a valid ID was read from it.
      if (isCurrent()) storeCreatedWorkspace(workspace, created!)
      return workspace
    },
  }
}
