import type {Workspace} from '@/data/types'
import {SHARED_PROJECT, type World} from './device'

type Role = 'editor' | 'viewer'

/** Creates a workspace of another user in which this user is a member. */
export function shareProject(world: World, log: (line: string) => void) {
  const owner = world.signIn('olga@example.com')
  const {id} = owner.request<Workspace>('POST', '/workspaces', {
    name: 'Shared',
    goal: SHARED_PROJECT,
  })
  const path = `/workspace-sharing/access/${id}`
  const {inviteUrl} = owner.request<{inviteUrl: string}>('POST', `${path}/invites`, {
    role: 'editor',
  })
  world.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  let role: Role = 'editor'
  function setRole(next: Role) {
    if (role === next) return
    role = next
    owner.request('PATCH', `${path}/members/${world.userId}`, {role})
    log(`the user becomes ${next} of the shared project`)
  }
  return {setRole, changeRole: () => setRole(role === 'editor' ? 'viewer' : 'editor')}
}
