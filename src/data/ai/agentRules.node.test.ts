import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {
  assignCreatedTaskToAgent,
  attachAiAgentToWorkspace,
  getAiAgents,
  getWorkspaceAiAgents,
  normalizeAiAgent,
} from './agentsApi'
import {getAgentAvatarKey} from './avatarKeys'
import {
  acknowledgeTaskRunInput,
  getTaskRunFromSyncPayload,
  isActiveTaskRun,
  mergeTaskRunBySequence,
  normalizeTaskRun,
  postTaskRunCancel,
  postTaskRunInput,
  subscribeTaskRunUpdates,
} from './taskRunsApi'
import type {TaskRun} from '../model/aiTypes'

const run = (fields: object = {}): TaskRun =>
  normalizeTaskRun({id: 'r1', taskId: 't1', status: 'WORKING', sequence: 7, ...fields})!

const replying =
  (...replies: unknown[]): ApiFetch =>
  async () =>
    replies.shift()

describe('parsing a run', () => {
  test.each([
    [
      'inside an envelope',
      {taskRun: {id: 'r1', taskId: 't1', status: ' working '}},
      {status: 'WORKING', sequence: 0, agentId: ''},
    ],
    [
      'with the task ID in a separate field',
      {id: 'r1', task: {id: ' t1 '}, run: {}},
      {taskId: 't1', status: 'UNKNOWN'},
    ],
    [
      'with odd values',
      {id: 'r1', taskId: 't1', sequence: '3', cancelRequested: 'true'},
      {sequence: 0, cancelRequested: false},
    ],
    [
      'with its result',
      {id: 'r1', taskId: 't1', result: {noteId: 'n1', url: 'u'}},
      {noteId: 'n1', resultEntityId: 'n1', resultEntityType: 'NOTE', resultUrl: 'u'},
    ],
    [
      'with two reasons',
      {id: 'r1', taskId: 't1', cancelReason: 'a', publicContract: {cancelReason: 'b'}},
      {cancelReason: 'b'},
    ],
  ])('%s', (_situation, payload, fields) => {
    expect(normalizeTaskRun(payload)).toMatchObject(fields)
  })

  test('returns null without a run ID or task ID', () => {
    expect(normalizeTaskRun({id: 'r1'})).toBeNull()
    expect(normalizeTaskRun({id: 'r1'}, {taskId: 't1'})).toMatchObject({taskId: 't1'})
    expect(normalizeTaskRun({run: {taskId: 't1'}})).toBeNull()
    expect(getTaskRunFromSyncPayload({id: 'r1', taskId: 't1'})).toBeNull()
  })

  test('removes questions and options without text', () => {
    const options = [' A ', '', {text: 'B'}, {id: 'x'}]
    const questions = [{id: 'q', title: 'Which?', options}, {id: 'q2'}, {text: 'Why?'}]
    expect(run({inputRequest: {inputRequestId: 'i1', questions}}).inputRequest).toMatchObject({
      id: 'i1',
      questions: [
        {
          id: 'q',
          text: 'Which?',
          options: [
            {id: null, label: 'A'},
            {id: null, label: 'B', value: null},
          ],
        },
      ],
    })
  })
})

describe('merging a newer copy of a run', () => {
  const now = 100_000
  const asking = (id: string, sequence = 7) =>
    run({status: 'NEEDS_INPUT', sequence, inputRequest: {id}, requiresInput: true})
  const answered = (ago: number) => acknowledgeTaskRunInput(asking('q1'), 'q1', now - ago)

  test.each([
    ['an older one', run(), run({sequence: 6}), false, false],
    ['the same sequence over the socket', run(), run(), true, false],
    ['the same sequence from a request', run(), run({status: 'REVIEWING'}), false, true],
    ['the answered question within 30 seconds', answered(10_000), asking('q1'), false, false],
    ['the answered question after 30 seconds', answered(30_000), asking('q1'), false, true],
    [
      'the answered question with a higher sequence',
      answered(10_000),
      asking('q1', 8),
      false,
      true,
    ],
    ['another question', answered(10_000), asking('q2'), false, true],
  ])('%s', (_situation, held, next, requireNewerSequence, isTaken) => {
    const merged = mergeTaskRunBySequence(held, next, {now, requireNewerSequence})
    expect(merged === held).toBe(!isTaken)
    if (isTaken) expect(merged.status).toBe(next.status)
  })

  test('keeps the last active status, and clears the acknowledgement for a new question', () => {
    const held = mergeTaskRunBySequence(null, run({status: 'REVIEWING'}), {now})
    expect(mergeTaskRunBySequence(held, asking('q1'), {now}).lastActiveStatus).toBe('REVIEWING')
    expect(mergeTaskRunBySequence(answered(0), asking('q2'), {now})).toMatchObject({
      acknowledgedInputRequestId: null,
      inputAcknowledgedAt: null,
    })
    const named = run({inputRequestId: 'q1'})
    expect(mergeTaskRunBySequence(asking('q1'), named, {now}).inputRequest?.id).toBe('q1')
    expect(mergeTaskRunBySequence(asking('q1'), run(), {now}).inputRequest).toBeNull()
  })

  test.each([
    ['reviewing', 'REVIEWING'],
    ['COMPLETED', 'WORKING'],
    [undefined, 'WORKING'],
  ])('an answered run with the last status %p continues as %s', (lastActiveStatus, status) => {
    const next = acknowledgeTaskRunInput({...asking('q1'), lastActiveStatus}, 'q1', now)
    expect(next).toMatchObject({status, inputRequest: null, inputRequestId: null})
    expect(isActiveTaskRun(next)).toBe(true)
  })

  const answer = {inputRequestId: 'q1', answers: [], freeResponse: 'Yes', skippedQuestionIds: []}
  test.each([
    ['the answered request', {runId: 'r1', id: 'q1', taskId: 't1'}, null],
    [
      'a bare status',
      {status: 'working'},
      {status: 'WORKING', requiresInput: false, inputRequest: null},
    ],
    [
      'a status that still needs input',
      {status: 'needs_review'},
      {status: 'NEEDS_REVIEW', inputRequestId: 'q1'},
    ],
    ['nothing', undefined, null],
  ])('the response to an answer is %s', async (_situation, reply, expected) => {
    const result = await postTaskRunInput(replying(reply), 'r1', answer, asking('q1'))
    if (expected) expect(result).toMatchObject(expected)
    else expect(result).toBeNull()
    if (expected) await expect(postTaskRunInput(replying(reply), 'r1', answer)).resolves.toBeNull()
  })

  test('cancelling removes the question', async () => {
    const reply = {status: 'cancel_requested'}
    await expect(postTaskRunCancel(replying(reply), 'r1', asking('q1'))).resolves.toMatchObject({
      status: 'CANCEL_REQUESTED',
      inputRequest: null,
      cancelRequested: false,
    })
  })

  test('socket updates stop after unsubscribing', () => {
    const listeners = new Set<(payload: unknown) => void>()
    const socket = {
      on: (_event: string, listener: (payload: unknown) => void) => listeners.add(listener),
      off: (_event: string, listener: (payload: unknown) => void) => listeners.delete(listener),
    }
    const runs: TaskRun[] = []
    const stop = subscribeTaskRunUpdates(socket, next => runs.push(next))
    subscribeTaskRunUpdates(socket, () => {})
    for (const listener of listeners) {
      listener({run: run()})
      listener(run())
    }
    expect(runs).toHaveLength(1)
    stop()
    expect(listeners.size).toBe(1)
  })
})

describe('agents', () => {
  test('are parsed from any envelope', async () => {
    expect(
      normalizeAiAgent({agent: {id: 'a', name: ' ', avatarUrl: 'u'}, workspaceId: 'w', x: 1}),
    ).toEqual({
      id: 'a',
      name: 'Agent',
      instructions: null,
      description: null,
      avatar: 'u',
      avatarUrl: 'u',
      workspaceId: 'w',
    })
    const list = [{id: 'a'}, {id: 7}, {name: 'b'}]
    for (const reply of [list, {agents: list}, {items: list}])
      await expect(getAiAgents(replying(reply))).resolves.toHaveLength(1)
    await expect(getWorkspaceAiAgents(replying({items: list}), 'w')).resolves.toEqual([])
  })

  test.each([
    [409, '', undefined, true],
    [422, 'Already there', undefined, true],
    [400, 'Bad', {code: 'AGENT_EXISTS'}, true],
    [400, 'Invalid workspace', undefined, false],
    [500, 'already', undefined, false],
  ])('attaching succeeds after status %d %p %j: %p', async (status, message, payload, isFine) => {
    const apiFetch: ApiFetch = () => Promise.reject(new ApiError(status, message, payload))
    const attached = attachAiAgentToWorkspace(apiFetch, 'a', 'w')
    await (isFine ? expect(attached).resolves.toBeUndefined() : expect(attached).rejects.toThrow())
  })

  test('replace the assigned user of a new task and get access to its workspace', async () => {
    const calls: string[] = []
    const apiFetch: ApiFetch = async (path, options) => {
      calls.push(`${options?.method} ${path} ${(options?.body as string) ?? ''}`)
      return {task: {id: 't1', assigneeId: 'u1'}, run: {id: 'r1', taskId: 't1'}}
    }
    const task = {
      id: 't1',
      title: 'Milk',
      assignee: {id: 'u1'},
      workspace: {id: 'w/1', name: 'Home'},
    }
    await expect(assignCreatedTaskToAgent(apiFetch, task, 'a1')).resolves.toMatchObject({
      task: {title: 'Milk', assigneeId: null, assignee: null, assigneeAgentId: 'a1'},
      run: {id: 'r1'},
    })
    expect(calls).toEqual([
      'POST /ai-agents/a1/workspaces/w%2F1 ',
      'PATCH /tasks/t1 {"assigneeType":"AGENT","assigneeId":"a1"}',
    ])
    await expect(
      assignCreatedTaskToAgent(replying({}), {id: 't1', title: ''}, 'a1'),
    ).rejects.toThrow()
  })

  test.each([
    ['tandeo-agent-avatar-07', 'x', '07'],
    ['wand', 'x', '06'],
    ['Wand', 'agent', '13'],
    [undefined, undefined, '13'],
    ['Agent', '', '18'],
    [null, 'Агент', '03'],
  ])('the avatar of %p with the seed %p is %s', (value, seed, number) => {
    expect(getAgentAvatarKey(value, seed)).toBe(`tandeo-agent-avatar-${number}`)
  })
})
