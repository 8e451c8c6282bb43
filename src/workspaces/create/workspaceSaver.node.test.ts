import {createWorkspaceSaver, type NewProject} from './workspaceSaver'

const project: NewProject = {
  workspace: {name: 'Boat'},
  tasks: [
    {id: 'task-1', title: 'Buy wood'},
    {id: 'task-2', title: 'Saw'},
  ],
  events: [{id: 'event-1', title: 'Launch'}],
}

test('a retry stores only what the failed attempt has not stored yet', async () => {
  const calls: string[] = []
  let isFull = true
  const logCall = (what: string, {title, name}: {title?: string; name?: string}) =>
    calls.push(`${what} ${title ?? name}`)
  const saveWorkspace = createWorkspaceSaver({
    createWorkspace: async workspace => {
      logCall('project', workspace)
      return {id: 'w1', name: ''}
    },
    updateWorkspace: async workspace => {
      logCall('rename', workspace)
      return {id: 'w1', name: ''}
    },
    createTask: async task => {
      if (task.title === 'Saw' && isFull) throw new Error('Full')
      logCall(task.workspaceId!, task)
      return {id: 't', title: ''} as never
    },
    createEvent: async event => {
      logCall(event.workspaceId!, event)
      return {id: 'e', title: ''} as never
    },
  })
  await expect(saveWorkspace(project)).rejects.toThrow('Full')
  isFull = false
  await saveWorkspace({...project, workspace: {name: 'Ship'}})
  expect(calls).toEqual(['project Boat', 'w1 Buy wood', 'rename Ship', 'w1 Saw', 'w1 Launch'])
})
