/** The statuses of a task-help run as the service writes them. */
const WIRE_STATUSES: ReadonlySet<string> = new Set([
  'understanding',
  'clarification',
  'planning',
  'reviewing',
  'ready',
  'failed',
  'cancelled',
])

export const isTaskHelpRunStatusValue = (value: unknown): value is string =>
  typeof value === 'string' && WIRE_STATUSES.has(value.trim().toLowerCase())
