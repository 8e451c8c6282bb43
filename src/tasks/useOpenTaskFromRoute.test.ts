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
  // The address drops what was taken from it one drawing later, as the router does.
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

test('a task that the device lacks is read, and opens once when it is there', async () => {
  const route = await setUp({openTaskId: ['milk', 'boat']})
  expect(route.log).toEqual(['read task milk'])
  await route.update({tasks: [boat, milk]})
  await route.update({tasks: [milk]})
  expect(route.log).toEqual(['read task milk', 'task milk', 'cleared openTaskId'])
})

test('the same link opens its task, here a subtask, each time', async () => {
  const route = await setUp({openTaskId: 'sails'}, [boat])
  await route.update({params: {}})
  await route.update({params: {openTaskId: 'sails'}})
  expect(route.log.filter(line => line === 'task sails')).toHaveLength(2)
})

test('nothing is asked of the service before the records of the device are there', async () => {
  const route = await setUp({})
  await route.update({params: {openTaskId: 'milk'}, isLoading: true})
  await route.update({tasks: [milk], isLoading: false})
  expect(route.log).toEqual(['task milk', 'cleared openTaskId'])
})

test('help opens once both its task and its run are named', async () => {
  const route = await setUp({openHelpTaskId: 'milk'}, [milk])
  expect(route.log).toEqual([])
  await route.update({params: {openHelpTaskId: 'milk', openHelpRunId: 'h1'}})
  expect(route.log).toEqual(['help milk h1', 'cleared openHelpRunId,openHelpTaskId'])
})

test('the agents open again only after the address has asked for something else', async () => {
  const route = await setUp({agentsSheet: '1', agentHighlight: 'a1'})
  await route.update({params: {agentsSheet: '1'}})
  await route.update({params: {}})
  await route.update({params: {agentsSheet: '1'}})
  expect(route.log.filter(line => line.startsWith('agents'))).toEqual(['agents a1', 'agents null'])
})

test('a run and its task are read one after the other when the device lacks both', async () => {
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

test('a link to a task that is gone says so at every tap, and asks no more', async () => {
  const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})
  const route = await setUp({openTaskId: 'gone'})
  await route.update({tasks: [milk]})
  expect(route.log).toEqual(['read task gone', 'cleared openTaskId'])
  await route.update({params: {}})
  await route.update({params: {openTaskId: 'gone'}})
  expect(alert).toHaveBeenCalledTimes(2)
})
