import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty, isObject} from '../payload'
import {requireEditableRecord, hasPermission, requirePermission} from './access'
import {
  flag,
  id,
  list,
  parseNumberField,
  oneOf,
  parseFields,
  type FieldParser,
  text,
} from './fieldParsers'
import {localizedError} from './localizedErrors'
import {type Fields, findRecord, listRecords, listWorkspaceRecords} from './table'
import {removeMember} from './members'
import {mergePhases} from './phases'
import {toIsoString} from './time'
import {createRecordSerializers} from './recordSerializers'
import {createRecord, deleteRecord, updateRecord} from './write'

const color = text(50)

const phaseParsers: Readonly<Record<string, FieldParser>> = {
  id,
  title: text(2000),
  result: text(20_000),
  status: text(20),
  dateType: text(20),
  datePhase: parseNumberField,
  ...Object.fromEntries(
    [
      'plannedStart',
      'plannedEnd',
      'startDate',
      'dueDate',
      'enteredAt',
      'completedAt',
      'closedAt',
    ].map(name => [name, text(40)]),
  ),
}

/** Accepts an object whose known fields are valid or null. */
const fieldsWith =
  (parsers: Readonly<Record<string, FieldParser>>): FieldParser =>
  (value, context) =>
    isObject(value) &&
    Object.entries(parsers).every(
      ([name, parse]) => value[name] == null || parse(value[name], context) !== undefined,
    )
      ? value
      : undefined

const workspaceParsers: Readonly<Record<string, FieldParser>> = {
  name: text(2000),
  goal: text(20_000),
  type: oneOf('Personal', 'Work'),
  icon: text(100),
  visibility: oneOf('Private', 'Shared'),
  color,
  bgColor: color,
  borderColor: color,
  phases: list(200, fieldsWith(phaseParsers)),
  productivityStrategy: fieldsWith({
    name: text(1000),
    reason: text(20_000),
    rules: list(100, text(20_000)),
  }),
  autoMode: flag,
}

const reservedWorkspaceFields = ['members', 'capabilities']

const newWorkspaceFields: Fields = {
  goal: '',
  type: 'Personal',
  icon: 'Folder',
  visibility: 'Private',
  color: '#3565d8',
  bgColor: '#e7eefc',
  borderColor: '#bfd0ff',
  phases: [],
  autoMode: false,
}

/** Adds an ID to a new phase. */
const withPhaseId = ({newId}: Pick<ServiceContext, 'newId'>, phase: Fields): Fields => ({
  ...phase,
  id: typeof phase.id === 'string' ? phase.id : newId(),
})

/** Phases are never deleted, so their number is limited. */
const MAX_PHASES = 1000

function parseWorkspace(
  context: ServiceContext,
  body: Fields,
  stored: Fields = newWorkspaceFields,
) {
  const given = parseFields(
    context,
    body,
    workspaceParsers,
    reservedWorkspaceFields,
    newWorkspaceFields,
  )
  const fields: Fields = {...stored, ...given}
  if (typeof fields.name !== 'string' || !fields.name.trim()) {
    throw localizedError(context, 400, 'titleMissing')
  }
  if (Array.isArray(given.phases)) {
    const phases = (given.phases as Fields[]).map(phase => withPhaseId(context, phase))
    const merged = mergePhases(stored.phases as Fields[], phases)
    if (merged.length > MAX_PHASES) throw localizedError(context, 413, 'tooLarge')
    fields.phases = merged
  }
  return fields
}

export function addWorkspace(context: ServiceContext, body: Fields) {
  const id = context.newId()
  // The owner must be a member first, since changes are pushed only to members.
  context.db
    .prepare(
      `INSERT INTO workspace_members (workspaceId, userId, role, joinedAt)
        VALUES (?, ?, 'owner', ?)`,
    )
    .run(id, context.userId, toIsoString(context.now()))
  return createRecord(context, {
    kind: 'workspace',
    id,
    workspaceId: id,
    fields: parseWorkspace(context, body),
  })
}

/** Deletes a workspace with its records. If the user isn't the owner, only ends their membership. */
function deleteWorkspace(context: RequestContext) {
  const {db, userId} = context
  const id = context.params.id!
  const workspace = findRecord(db, 'workspace', id)
  if (!workspace || workspace.deletedAt !== null || !hasPermission(context, 'see', workspace))
    return
  requirePermission(context, 'edit', workspace)
  if (!hasPermission(context, 'restore', workspace)) {
    removeMember(context, id, userId)
    return
  }
  const content = listWorkspaceRecords(db, id).filter(record => record.id !== id)
  deleteRecord(context, workspace)
  for (const record of content) {
    const current = findRecord(db, record.kind, record.id)!
    deleteRecord(context, current, id)
  }
}

/** Newest first, as the app sorts them. */
export const listWorkspaces = (context: ServiceContext) =>
  listRecords(context.db, context.userId, 'workspace')
    .toReversed()
    .map(createRecordSerializers(context).workspace)

export const workspaces: ServiceModule = {
  routes: [
    {method: 'GET', path: '/workspaces', handle: listWorkspaces},
    {
      method: 'POST',
      path: '/workspaces',
      handle: context => ({
        status: 201,
        body: createRecordSerializers(context).workspace(
          addWorkspace(context, objectOrEmpty(context.request.body)),
        ),
      }),
    },
    {
      method: 'PATCH',
      path: '/workspaces/:id',
      handle(context) {
        const stored = requireEditableRecord(context, 'workspace', context.params.id!)
        const fields = parseWorkspace(context, objectOrEmpty(context.request.body), stored.fields)
        return createRecordSerializers(context).workspace(updateRecord(context, stored, {fields}))
      },
    },
    {method: 'DELETE', path: '/workspaces/:id', handle: deleteWorkspace},
  ],
}
