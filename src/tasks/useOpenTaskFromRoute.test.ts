import {renderHook} from '@testing-library/react-native'
import {ApiError} from '@/auth/api/errors'
import type {TaskRun} from '@/data/model/aiTypes'
import type {Task} from '@/data/types'
import * as alerts from '@/platform/alerts'
import {type TasksRoute, useOpenTaskFromRoute} from './useOpenTaskFromRoute'

const milk: Task = {id: 'milk', title: 'Milk'}
const boat: Task = {id: 'boat', title: 'Boat', subtasks: [{id: 'sails', title: 'Sails'}]}
const run = {id: 'r1', taskId: 'sails'} as TaskRun

async function setUp(params: TasksRoute['params'], tasks: Task[] = []) {
  const log: string[] = []
  const props = {params, tasks, isLoading: false, taskRunsById: {} as Record<string, TaskRun>}
  // Only logs: the router removes cleared params one render later, which `update` simulates.
  const clear = (names: (keyof TasksRoute['params'])[]) => void log.push(`cleared ${names.join()}`)
  const read = (kind: string) => (id: string) => {
    log.push(`read ${kind} ${id}`)
    const isGone = id === 'gone'
    return Promise.reject(
      isGone ? new ApiError(404, '', {message: 'Not found'}) : new Error('offline'),
    )
  }
  const reads = {refreshTask: read('task'), hydrateTaskRun: read('run')}
  const actions = {
    openTask: (task: Task) => void log.push(`task ${task.id}`),
    openHelp: (task: Task, runId: string) => void log.push(`help ${task.id} ${runId}`),
    openRun: (task: Task, shown: TaskRun) => void log.push(`run ${shown.id} of ${task.id}`),
    openAgents: (id: string | null) => void log.push(`agents ${id}`),
  }
  const hook = await renderHook(
    (now: typeof props) =>
      useOpenTaskFromRoute({params: now.params, clear}, {...now, ...reads}, actions),
    {initialProps: props},
  )
  return {
    log,
    async update(change: Partial<typeof props>) {
      Object.assign(props, change)
      await hook.rerender({...props})
    },
  }
}

test('a task missing on the device is fetched and opened once', async () => {
  const route = await setUp({openTaskId: ['milk', 'boat']})
  expect(route.log).toEqual(['read task milk'])
  await route.update({tasks: [boat, milk]})
  await route.update({tasks: [milk]})
  expect(route.log).toEqual(['read task milk', 'task milk', 'cleared openTaskId'])
})

test('following the same link again opens its subtask again', async () => {
  const route = await setUp({openTaskId: 'sails'}, [boat])
  await route.update({params: {}})
  await route.update({params: {openTaskId: 'sails'}})
  expect(route.log.filter(line => line === 'task sails')).toHaveLength(2)
})

test('nothing is fetched before the store is hydrated', async () => {
  const route = await setUp({})
  await route.update({params: {openTaskId: 'milk'}, isLoading: true})
  await route.update({tasks: [milk], isLoading: false})
  expect(route.log).toEqual(['task milk', 'cleared openTaskId'])
})

test('task help opens only if the URL names both the task and the run', async () => {
  const route = await setUp({openHelpTaskId: 'milk'}, [milk])
  expect(route.log).toEqual([])
  await route.update({params: {openHelpTaskId: 'milk', openHelpRunId: 'h1'}})
  expect(route.log).toEqual(['help milk h1', 'cleared openHelpRunId,openHelpTaskId'])
})

test('the agents sheet opens again only after its param was removed from the URL', async () => {
  const route = await setUp({agentsSheet: '1', agentHighlight: 'a1'})
  await route.update({params: {agentsSheet: '1'}})
  await route.update({params: {}})
  await route.update({params: {agentsSheet: '1'}})
  expect(route.log.filter(line => line.startsWith('agents'))).toEqual(['agents a1', 'agents null'])
})

test('a missing run and then its missing task are fetched before the run opens', async () => {
  const route = await setUp({openTaskRunId: 'r1'})
  await route.update({taskRunsById: {r1: run}})
  await route.update({tasks: [boat]})
  expect(route.log).toEqual([
    'read run r1',
    'read task sails',
    'run r1 of sails',
    'cleared openTaskRunId',
  ])
})

test('a link to a deleted task shows an alert on every tap, without fetching again', async () => {
  const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})
  const route = await setUp({openTaskId: 'gone'})
  await route.update({tasks: [milk]})
  expect(route.log).toEqual(['read task gone', 'cleared openTaskId'])
  await route.update({params: {}})
  await route.update({params: {openTaskId: 'gone'}})
  expect(alert).toHaveBeenCalledTimes(2)
})
