import {createWorkspaceSaver, type NewProject} from './workspaceSaver'

const project: NewProject = {
  workspace: {name: 'Boat'},
  tasks: [
    {id: 'task-1', title: 'Buy wood'},
    {id: 'task-2', title: 'Saw'},
  ],
  events: [{id: 'event-1', title: 'Launch'}],
}

test('a project whose storing broke off is finished by the next try, and nothing is there twice', async () => {
  const calls: string[] = []
  let isFull = true
  const note = (what: string, {title, name}: {title?: string; name?: string}) =>
    calls.push(`${what} ${title ?? name}`)
  const store = createWorkspaceSaver({
    createWorkspace: async workspace => {
      note('project', workspace)
      return {id: 'w1', name: ''}
    },
    updateWorkspace: async workspace => {
      note('rename', workspace)
      return {id: 'w1', name: ''}
    },
    createTask: async task => {
      if (task.title === 'Saw' && isFull) throw new Error('Full')
      note(task.workspaceId!, task)
      return {id: 't', title: ''} as never
    },
    createEvent: async event => {
      note(event.workspaceId!, event)
      return {id: 'e', title: ''} as never
    },
  })
  await expect(store(project)).rejects.toThrow('Full')
  isFull = false
  await store({...project, workspace: {name: 'Ship'}})
  expect(calls).toEqual(['project Boat', 'w1 Buy wood', 'rename Ship', 'w1 Saw', 'w1 Launch'])
})
