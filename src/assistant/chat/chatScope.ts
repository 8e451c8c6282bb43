/**
 * Converts the assistant's scope, which is all work or one project, between the formats of the
 * screen, the store and old sessions.
 */
import type {AiChatScope, AiChatSession} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {aiScreenCopy} from '../copy'

/** "all", or "workspace:" followed by the project's ID. */
export type ScopeId = string

export const ALL_WORK: ScopeId = 'all'
const WORKSPACE_PREFIX = 'workspace:'

export const getWorkspaceScopeId = (workspaceId: string): ScopeId => WORKSPACE_PREFIX + workspaceId

export const isSupportedChatScopeId = (id: ScopeId | null): id is ScopeId =>
  id !== null && (id === ALL_WORK || id.startsWith(WORKSPACE_PREFIX))

export function toChatScope(id: ScopeId, workspaces: readonly Workspace[]): AiChatScope {
  if (!id.startsWith(WORKSPACE_PREFIX)) return {type: 'all'}
  const workspaceId = id.slice(WORKSPACE_PREFIX.length)
  const workspace = workspaces.find(other => other.id === workspaceId)
  return {type: 'workspace', workspaceId, ...(workspace && {workspaceName: workspace.name})}
}

export const getScopeLabel = (scope: AiChatScope): string =>
  scope.type === 'all' ? aiScreenCopy.allWork : (scope.workspaceName ?? 'Workspace')

/** Returns null for a session without a scope. */
export function chatScopeIdFromSession({scope, context}: AiChatSession): ScopeId | null {
  if (scope?.type === 'workspace' && scope.workspaceId)
    return getWorkspaceScopeId(scope.workspaceId)
  if (scope?.type === 'all') return ALL_WORK
  if (context?.type === 'workspace' && context.workspaceId) {
    return getWorkspaceScopeId(context.workspaceId)
  }
  return null
}

/** Returns a key that identifies repeated attempts to send the same message. */
export const getSendKey = (sessionId: string | null, scope: AiChatScope, text: string): string =>
  [sessionId ?? 'new', scope.type === 'all' ? 'all' : scope.workspaceId, text].join(':')
