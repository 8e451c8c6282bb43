/*
 * Requests activity and member names, and turns replies of varying shape into fixed types. An
 * activity reply is first searched for its list, then each entry is normalized, and an unusable
 * one is dropped without failing the rest. Member replies become a map from user ID to name.
 */
import {isRecord} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {type Fields, objectOrEmpty, findFirstText, findListField} from '@/data/replyFields'

/** An entry of the service's activity log. */
export interface ActivityItem {
  id: string
  workspaceId: string | null
  workspaceName: string | null
  /** Empty if unknown. */
  actorUserId: string
  entityType: string
  entityId: string
  eventType: string
  payload: Record<string, unknown> & {
    title?: string
    assigneeId: string | null
    completedAt: string | null
  }
  createdAt: string
}

/**
 * Field names under which a list may arrive, tried at the top level and then inside `data`.
 */
const LISTS = ['activities', 'items', 'results']

function findEntries(reply: unknown): unknown[] {
  if (Array.isArray(reply)) return reply
  return (
    findListField(reply, [...LISTS, 'data']) ??
    findListField(objectOrEmpty(reply).data, LISTS) ??
    []
  )
}

function normalizeActivity(entry: unknown, workspaceId: string | null): ActivityItem | undefined {
  if (!isRecord(entry)) return undefined
  // These four fields are required. Neither a numeric ID such as 42 nor a blank time counts as
  // text, so such entries are dropped.
  const id = findFirstText(entry.id)
  const entityId = findFirstText(entry.entityId)
  const eventType = findFirstText(entry.eventType)
  const createdAt = findFirstText(entry.createdAt)
  if (!id || !entityId || !eventType || !createdAt) return undefined
  // The raw payload is spread first, so that the three normalized fields below replace its own
  // values.
  const payload = objectOrEmpty(entry.payload)
  return {
    id,
    workspaceId: findFirstText(entry.workspaceId) ?? workspaceId,
    workspaceName: findFirstText(entry.workspaceName),
    actorUserId: findFirstText(entry.actorUserId) ?? '',
    entityType: findFirstText(entry.entityType) ?? '',
    entityId,
    eventType,
    payload: {
      ...payload,
      title: findFirstText(payload.title) ?? undefined,
      assigneeId: findFirstText(payload.assigneeId),
      completedAt: findFirstText(payload.completedAt),
    },
    createdAt,
  }
}

const parseActivities = (reply: unknown, workspaceId: string | null = null) =>
  findEntries(reply).flatMap(entry => normalizeActivity(entry, workspaceId) ?? [])

interface ActivityPage {
  items: ActivityItem[]
  /** Cursor of the next page; null after the last one. */
  nextCursor: string | null
}

export async function getUserActivity(
  apiFetch: ApiFetch,
  {limit = 50, before, signal}: {limit?: number; before?: string; signal?: AbortSignal} = {},
): Promise<ActivityPage> {
  const cursor = before ? `&before=${encodeURIComponent(before)}` : ''
  const reply = await apiFetch(`/activity?limit=${limit}${cursor}`, signal && {signal})
  // The cursor is read at the top level only. A page wrapped in `data` yields its items but a null
  // cursor, which ends the paging.
  return {items: parseActivities(reply), nextCursor: findFirstText(objectOrEmpty(reply).nextCursor)}
}

export async function getWorkspaceActivity(
  apiFetch: ApiFetch,
  workspaceId: string,
  signal?: AbortSignal,
): Promise<ActivityItem[]> {
  const path = `/workspaces/${encodeURIComponent(workspaceId)}/activity`
  return parseActivities(await apiFetch(path, signal && {signal}), workspaceId)
}

// Names of people

/**
 * Returns a person's name, or else the email address. Records store the name in different fields.
 */
export function getDisplayName(person: Fields): string | null {
  const {name, displayName, fullName, firstName, lastName, email} = person
  // A missing part leaves no stray space. If both are missing, the result is empty and the email
  // address is used.
  const names = [findFirstText(firstName), findFirstText(lastName)].filter(Boolean).join(' ')
  return findFirstText(name, displayName, fullName, names, email)
}

const MEMBER_LISTS = ['members', 'collaborators', 'users']

/**
 * Maps the IDs of a project's members to their names. The service's replies list members in several
 * formats.
 */
export function getWorkspaceMemberNames(reply: unknown): Map<string, string> {
  const names = new Map<string, string>()
  if (!isRecord(reply)) return names
  const sources = [reply, reply.data, reply.access].filter(isRecord)
  const collections = sources.flatMap((source): unknown[] => {
    // A source without any of these lists is itself taken as a map from ID to person. In `{anna:
    // {fullName: 'Anna'}, role: 'owner'}`, `role` is skipped because it is no record.
    const lists = MEMBER_LISTS.filter(name => name in source)
    return lists.length > 0 ? lists.map(name => source[name]) : [source]
  })
  for (const collection of collections) {
    if (typeof collection !== 'object' || collection === null) continue
    const isList = Array.isArray(collection)
    for (const [key, member] of Object.entries(collection)) {
      if (!isRecord(member)) continue
      const user = objectOrEmpty(member.user)
      // The key of a list element is just its index, so it serves as an ID only in a map.
      const id = findFirstText(member.userId, member.id, user.id) ?? (isList ? '' : key)
      const name = getDisplayName(member) ?? getDisplayName(user)
      // A later entry with the same ID replaces the earlier name.
      if (id && name) names.set(id, name)
    }
  }
  return names
}

export async function getWorkspaceMemberNamesForAccess(
  apiFetch: ApiFetch,
  workspaceId: string,
  signal?: AbortSignal,
): Promise<Map<string, string>> {
  const path = `/workspace-sharing/access/${encodeURIComponent(workspaceId)}`
  return getWorkspaceMemberNames(await apiFetch(path, signal && {signal}))
}
