import {UserFacingError} from '@/auth/api/errors'
import {sendOnce, type UnansweredWrites} from '@/auth/api/sendOnce'
import type {ApiFetch} from '@/auth/types'
import {dataCopy} from '../copy'
import {findTaskInTree} from '../model/taskTree'
import {isSameRecord} from '../outbox/queue'
import {hasValidRemoteEntityId} from '../flush/send'
import {isOutboxItemCoolingDown} from '../outbox/sendEligibility'
import {normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import type {StoreCore} from '../store/core'
import type {
  AgentOperations,
  OutboxFlush,
  ApplyRemoteRecord,
  TaskRunOperations,
} from '../store/moduleInterfaces'
import type {AiAgent, AiAgentInput, Task} from '../types'
import {
  assignCreatedTaskToAgent,
  attachAiAgentToWorkspace,
  deleteAiAgentRequest,
  getAiAgent,
  getAiAgents,
  getWorkspaceAiAgents,
  patchAiAgent,
  postAiAgent,
} from './agentsApi'
import {getAgentAvatarKey} from './avatarKeys'
import {agentErrorCopy} from './copy'
import {getTaskRun, patchTaskAgent} from './taskRunsApi'

/** Added to the name of a duplicated agent. Not translated, so that a copy is recognizable in every language. */
const COPY_SUFFIX = ' — копия'

const mapLists = (
  lists: Record<string, AiAgent[]>,
  change: (agents: AiAgent[]) => AiAgent[],
): Record<string, AiAgent[]> =>
  Object.fromEntries(Object.entries(lists).map(([id, agents]) => [id, change(agents)]))

const getRunId = (task: Task | null | undefined) =>
  task?.currentTaskRunId || task?.agentRunId || task?.agentRun?.id || null

async function fetchTask(apiFetch: ApiFetch, id: string) {
  const task = await apiFetch(`/tasks/${encodeURIComponent(id)}`)
  if (!hasValidRemoteEntityId(task)) throw new UserFacingError(dataCopy.errors.wrongObject)
  return task as Task
}

export function createAgentOperations(
  core: StoreCore,
  {
    flush,
    runs,
    showRecord,
  }: {flush: OutboxFlush; runs: TaskRunOperations; showRecord: ApplyRemoteRecord},
): AgentOperations {
  const pendingByWorkspace = new Map<string, Promise<AiAgent[]>>()
  let pendingAccountRequest: Promise<AiAgent[]> | null = null
  /**
   * True once all agents of the account have been loaded. Before that, `aiAgents` can contain single ones.
   */
  let isAccountLoaded = false
  const loadedWorkspaceIds = new Set<string>()
  /** Requests wait for the cache to load, which would overwrite their results. */
  const whenReady = () => core.until(core.isReady)
  /** Counts local changes and forced reloads. A response to an earlier request is stale. */
  let changeCount = 0

  const prependAgent = (agent: AiAgent) => {
    changeCount += 1
    core.update(({aiAgents}) => ({
      aiAgents: [agent, ...aiAgents.filter(({id}) => id !== agent.id)],
    }))
  }

  const unansweredWrites: UnansweredWrites = new Map()
  function post(input: AiAgentInput) {
    const knownIds = isAccountLoaded && new Set(core.get().aiAgents.map(({id}) => id))
    const send = sendOnce(core.request, {
      unansweredWrites,
      async findResult(read) {
        if (!knownIds) throw new TypeError('The agents before the write are unknown')
        const agents = await getAiAgents(read)
        return agents.find(({id, name}) => !knownIds.has(id) && name === input.name) ?? false
      },
    })
    return postAiAgent(send, input).catch((error: unknown) => {
      // The agent may have been created anyway, so the list is loaded again.
      isAccountLoaded = false
      throw error
    })
  }

  async function ensureTaskSynced(taskId: string) {
    // Also waits for queued edits, because the AI needs the task's current text, except those that the
    // service has delayed.
    const isUnsent = () =>
      core
        .get()
        .outbox.some(
          item =>
            isSameRecord(item, {kind: 'task', localId: taskId}) &&
            (item.operation === 'create' || !isOutboxItemCoolingDown(item, core.now())),
        )
    if (!isUnsent()) return
    await flush.whenFlushed()
    await flush.flushOutbox()
    await flush.whenFlushed()
    if (isUnsent()) throw new UserFacingError(dataCopy.socket.noConnection)
  }

  const operations: AgentOperations = {
    async loadAccountAiAgents({force = false} = {}) {
      await whenReady()
      const {aiAgents} = core.get()
      if (force) changeCount += 1
      else if (isAccountLoaded && aiAgents.length > 0) return aiAgents
      if (pendingAccountRequest) return pendingAccountRequest
      const isCurrent = core.createFreshnessCheck()
      const read = async (): Promise<AiAgent[]> => {
        const before = changeCount
        const agents = await getAiAgents(core.request)
        if (!isCurrent()) return agents
        if (before !== changeCount) return read()
        isAccountLoaded = true
        core.updateWithoutPersisting({aiAgents: agents})
        return agents
      }
      const request = read().finally(() => {
        if (pendingAccountRequest === request) pendingAccountRequest = null
      })
      pendingAccountRequest = request
      return request
    },

    async loadAiAgents(givenId) {
      const workspaceId = givenId.trim()
      if (!workspaceId) return []
      await whenReady()
      const loaded = core.get().aiAgentsByWorkspace[workspaceId]
      if (loaded && loadedWorkspaceIds.has(workspaceId)) return loaded
      const pendingRequest = pendingByWorkspace.get(workspaceId)
      if (pendingRequest) return pendingRequest
      const isCurrent = core.createFreshnessCheck()
      const read = async () => {
        const agents = await getWorkspaceAiAgents(core.request, workspaceId)
        if (isCurrent()) {
          loadedWorkspaceIds.add(workspaceId)
          core.updateWithoutPersisting(({aiAgentsByWorkspace}) => ({
            aiAgentsByWorkspace: {...aiAgentsByWorkspace, [workspaceId]: agents},
          }))
        }
        return agents
      }
      const request = read().finally(() => {
        if (pendingByWorkspace.get(workspaceId) === request) pendingByWorkspace.delete(workspaceId)
      })
      pendingByWorkspace.set(workspaceId, request)
      return request
    },

    async loadAiAgent(givenId) {
      const agentId = givenId.trim()
      if (!agentId) return null
      await whenReady()
      const loaded = core.get().aiAgents.find(({id}) => id === agentId)
      if (loaded) return loaded
      const isCurrent = core.createFreshnessCheck()
      const agent = await getAiAgent(core.request, agentId)
      if (agent && isCurrent()) {
        core.updateWithoutPersisting(({aiAgents}) => ({
          aiAgents: aiAgents.some(({id}) => id === agent.id)
            ? aiAgents.map(other => (other.id === agent.id ? agent : other))
            : [...aiAgents, agent],
        }))
      }
      return agent
    },

    async createAiAgent(input) {
      core.requireAuthenticated()
      await core.requireAiConsent()
      const agent = await post(input)
      if (!agent) throw new UserFacingError(agentErrorCopy.createdMissing)
      prependAgent(agent)
      return agent
    },

    async updateAiAgent(agentId, input) {
      core.requireAuthenticated()
      const agent = await patchAiAgent(core.request, agentId, input)
      if (!agent) throw new UserFacingError(agentErrorCopy.updatedMissing)
      changeCount += 1
      const replace = (agents: AiAgent[]) =>
        agents.map(other => (other.id === agentId ? agent : other))
      core.update(({aiAgents, aiAgentsByWorkspace}) => ({
        aiAgents: replace(aiAgents),
        aiAgentsByWorkspace: mapLists(aiAgentsByWorkspace, replace),
      }))
      return agent
    },

    async duplicateAiAgent(agentId) {
      await core.requireAiConsent()
      const source =
        core.get().aiAgents.find(({id}) => id === agentId) ??
        (await getAiAgent(core.request, agentId))
      if (!source) throw new UserFacingError(agentErrorCopy.notFound)
      const agent = await post({
        name: source.name + COPY_SUFFIX,
        instructions: source.instructions || source.description || '',
        avatar: getAgentAvatarKey(source.avatar ?? source.avatarUrl, source.id || source.name),
      })
      if (!agent) throw new UserFacingError(agentErrorCopy.duplicatedMissing)
      prependAgent(agent)
      return agent
    },

    async deleteAiAgent(agentId) {
      core.requireAuthenticated()
      await deleteAiAgentRequest(core.request, agentId)
      changeCount += 1
      const remove = (agents: AiAgent[]) => agents.filter(({id}) => id !== agentId)
      core.update(({aiAgents, aiAgentsByWorkspace}) => ({
        aiAgents: remove(aiAgents),
        aiAgentsByWorkspace: mapLists(aiAgentsByWorkspace, remove),
      }))
    },

    async assignTaskAgent(givenId, agentId) {
      core.requireAuthenticated()
      await core.requireAiConsent()
      const taskId = core.ids.resolve(givenId)
      const isCurrent = core.createFreshnessCheck()
      await ensureTaskSynced(taskId)
      const found = findTaskInTree(core.get().tasks, taskId)
      const workspaceId = found?.workspaceId ?? found?.workspace?.id
      if (workspaceId) {
        await attachAiAgentToWorkspace(core.request, agentId, workspaceId)
        if (isCurrent()) addAgentToWorkspace(agentId, workspaceId)
      }

      const runIdBefore = getRunId(found)
      // A new run proves that the assignment succeeded, even if the agent is the same.
      const send = sendOnce(core.request, {
        async findResult(read) {
          const task = await fetchTask(read, taskId)
          const runId = getRunId(task)
          if (task.assigneeAgentId !== agentId || runId === runIdBefore) return false
          return {task, run: runId && (await getTaskRun(read, runId, taskId))}
        },
      })
      const {task: reply, run} = await patchTaskAgent(send, taskId, agentId)
      const assigned = reply && typeof reply === 'object' ? (reply as Partial<Task>) : {}
      const task = normalizeTaskRecurrenceMetadata({...found, ...assigned, id: taskId} as Task)
      if (!isCurrent()) return {task, run}
      showRecord('task', taskId, assigned)
      runs.upsertTaskRun(run)
      return {task, run}
    },

    ensureTaskSynced,
    async assignCreatedTask(task, agentId, {isRepeated}) {
      const isAssigned = ({assigneeAgentId}: Task) => assigneeAgentId === agentId
      if (isRepeated) {
        const stored = await fetchTask(core.request, task.id)
        if (isAssigned(stored)) return {task: {...task, ...stored}, run: null}
      }
      const send = sendOnce(core.request, {
        async findResult(read) {
          const stored = await fetchTask(read, task.id)
          return isAssigned(stored) && {task: stored}
        },
      })
      return assignCreatedTaskToAgent(send, task, agentId)
    },
  }

  function addAgentToWorkspace(agentId: string, workspaceId: string) {
    core.updateWithoutPersisting(({aiAgents, aiAgentsByWorkspace}) => {
      const agent = aiAgents.find(({id}) => id === agentId)
      const attached = aiAgentsByWorkspace[workspaceId] ?? []
      return agent && !attached.some(({id}) => id === agentId)
        ? {aiAgentsByWorkspace: {...aiAgentsByWorkspace, [workspaceId]: [...attached, agent]}}
        : {}
    })
  }

  core.onReset(() => {
    pendingByWorkspace.clear()
    unansweredWrites.clear()
    pendingAccountRequest = null
    isAccountLoaded = false
    loadedWorkspaceIds.clear()
  })
  return operations
}
