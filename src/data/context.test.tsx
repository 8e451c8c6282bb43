import {act, render, screen} from '@testing-library/react-native'
import {Text} from '@/ui/Text'
import {DataContext, type DataContextValue, useData, useRecord} from './context'
import type {Task} from './types'

const task = (id: string, title: string, subtasks: Task[] = []): Task => ({id, title, subtasks})

function createSource(tasks: Task[]) {
  let value = {tasks} as DataContextValue
  const listeners = new Set<() => void>()
  return {
    get: () => value,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    setTasks(next: Task[]) {
      value = {...value, tasks: next}
      for (const listener of listeners) listener()
    },
  }
}

test('a row renders only when its own record changes, at any depth', async () => {
  const draws: string[] = []
  function Row({id}: {id: string}) {
    const title = useRecord('task', id)?.title
    draws.push(`${id}: ${title}`)
    return <Text>{title}</Text>
  }
  const milk = task('a', 'Milk')
  const source = createSource([milk, task('p', 'Boat', [task('b', 'Sails')])])
  await render(
    <DataContext value={source}>
      <Row id="a" />
      <Row id="b" />
    </DataContext>,
  )
  draws.length = 0
  await act(async () => source.setTasks([milk, task('p', 'Boat', [task('b', 'New sails')])]))
  expect(new Set(draws)).toEqual(new Set(['b: New sails']))
  expect(screen.getByText('New sails')).toBeTruthy()
})

test('useData throws outside its provider', async () => {
  const Screen = () => <Text>{useData().tasks.length}</Text>
  await expect(async () => render(<Screen />)).rejects.toThrow(
    'useData must be used inside DataProvider',
  )
})
