/** What the assistant takes into account, in the forms that the screen, the store and old sessions use. */
import type {AiChatScope, AiChatSession} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {aiScreenCopy} from '../copy'

/** "all", or "workspace:" and the project's id. */
export type ScopeId = string

export const ALL_WORK: ScopeId = 'all'
const OF_WORKSPACE = 'workspace:'

export const scopeIdOfWorkspace = (workspaceId: string): ScopeId => OF_WORKSPACE + workspaceId

export const isSupportedChatScopeId = (id: ScopeId | null): id is ScopeId =>
  id !== null && (id === ALL_WORK || id.startsWith(OF_WORKSPACE))

export function toChatScope(id: ScopeId, workspaces: readonly Workspace[]): AiChatScope {
  if (!id.startsWith(OF_WORKSPACE)) return {type: 'all'}
  const workspaceId = id.slice(OF_WORKSPACE.length)
  const workspace = workspaces.find(other => other.id === workspaceId)
  return {type: 'workspace', workspaceId, ...(workspace && {workspaceName: workspace.name})}
}

export const getScopeLabel = (scope: AiChatScope): string =>
  scope.type === 'all' ? aiScreenCopy.allWork : (scope.workspaceName ?? 'Workspace')

/** Null for a session that tells of none. */
export function chatScopeIdFromSession({scope, context}: AiChatSession): ScopeId | null {
  if (scope?.type === 'workspace' && scope.workspaceId) return scopeIdOfWorkspace(scope.workspaceId)
  if (scope?.type === 'all') return ALL_WORK
  if (context?.type === 'workspace' && context.workspaceId) {
    return scopeIdOfWorkspace(context.workspaceId)
  }
  return null
}

/** A repeated message is one with the same key. */
export const getSendKey = (sessionId: string | null, scope: AiChatScope, text: string): string =>
  [sessionId ?? 'new', scope.type === 'all' ? 'all' : scope.workspaceId, text].join(':')
