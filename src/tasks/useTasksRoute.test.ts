import {act, renderHook} from '@testing-library/react-native'
import type {Task, TaskRun} from '@/data/types'
import {type TasksRoute, useTasksRoute} from './useTasksRoute'

const milk: Task = {id: 'milk', title: 'Milk'}
const boat: Task = {id: 'boat', title: 'Boat', subtasks: [{id: 'sails', title: 'Sails'}]}
const run = {id: 'r1', taskId: 'sails'} as TaskRun

async function setUp(params: TasksRoute['params'], tasks: Task[] = []) {
  const log: string[] = []
  const answers: ((run: TaskRun | null) => void)[] = []
  const props = {
    params,
    tasks,
    taskRunsById: {} as Record<string, TaskRun>,
  }
  // The address drops what was taken from it one drawing later, as the router does.
  const clear = (names: (keyof TasksRoute['params'])[]) => void log.push(`cleared ${names.join()}`)
  const hydrateTaskRun = () => new Promise<TaskRun | null>(resolve => void answers.push(resolve))
  const actions = {
    openTask: (task: Task) => void log.push(`task ${task.id}`),
    openHelp: (task: Task, runId: string) => void log.push(`help ${task.id} ${runId}`),
    openRun: (task: Task, shown: TaskRun) => void log.push(`run ${shown.id} of ${task.id}`),
    openAgents: (id: string | null) => void log.push(`agents ${id}`),
  }
  const hook = await renderHook(
    (now: typeof props) =>
      useTasksRoute({params: now.params, clear}, {...now, hydrateTaskRun}, actions),
    {initialProps: props},
  )
  return {
    log,
    answer: (found: TaskRun | null) => act(async () => answers.at(-1)?.(found)),
    async update(change: Partial<typeof props>) {
      Object.assign(props, change)
      await hook.rerender({...props})
    },
  }
}

test('a task that arrives late opens when it arrives, and once', async () => {
  const route = await setUp({openTaskId: ['milk', 'boat']})
  expect(route.log).toEqual([])
  await route.update({tasks: [boat, milk]})
  await route.update({tasks: [milk]})
  await route.update({params: {}})
  await route.update({params: {openTaskId: 'milk'}})
  expect(route.log).toEqual(['task milk', 'cleared openTaskId'])
  await route.update({params: {openTaskId: 'boat'}, tasks: [boat]})
  expect(route.log.at(-2)).toBe('task boat')
})

test('help opens once both its task and its run are named', async () => {
  const route = await setUp({openHelpTaskId: 'milk'}, [milk])
  expect(route.log).toEqual([])
  await route.update({params: {openHelpTaskId: 'milk', openHelpRunId: 'h1'}})
  expect(route.log).toEqual(['help milk h1', 'cleared openHelpTaskId,openHelpRunId'])
})

test('the agents open again only after the address has asked for something else', async () => {
  const route = await setUp({agentsSheet: '1', agentHighlight: 'a1'})
  await route.update({params: {agentsSheet: '1'}})
  await route.update({params: {}})
  await route.update({params: {agentsSheet: '1'}})
  expect(route.log.filter(line => line.startsWith('agents'))).toEqual(['agents a1', 'agents null'])
})

test('a run is read when the device lacks it, and found with its subtask', async () => {
  const route = await setUp({openTaskRunId: 'r1'}, [boat])
  await route.answer(run)
  expect(route.log).toEqual(['run r1 of sails', 'cleared openTaskRunId'])
})

test('a run waits for its task; an answer from before the task came counts no more', async () => {
  const route = await setUp({openTaskRunId: 'r1'})
  await route.answer(run)
  expect(route.log).toEqual([])
  await route.update({taskRunsById: {r1: run}})
  expect(route.log).toEqual([])
  await route.update({tasks: [boat]})
  expect(route.log).toEqual(['run r1 of sails', 'cleared openTaskRunId'])
})
