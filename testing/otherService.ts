/**
 * Changes the local service's responses to other formats that the API allows: envelopes, unknown fields,
 * missing optional fields, empty bodies, errors without a message. This shows where the app relies on the
 * local service's format. The responses of paths that aren't listed below only get unknown fields and omit
 * empty ones.
 */
import {isObject} from '../service/payload'
import {getStartOfDay, instantToLocalDate, toIsoString} from '../service/records/time'
import type {Service, ServiceReply, ServiceRequest} from '../service/types'

type Fields = Record<string, unknown>
type Rewrite = (body: Fields, request: ServiceRequest) => unknown

/** Removes the body of a response that clients ignore, so that it is sent as 204 (No Content). */
const removeBody: Rewrite = () => undefined

/** `wrapIn('data', 'items')` changes the body to `{data: {items: body}}`. */
const wrapIn =
  (...names: string[]): Rewrite =>
  body =>
    names.reduceRight((inner: unknown, name) => ({[name]: inner}), body)

const pick = (body: Fields, names: string[]) =>
  Object.fromEntries(Object.entries(body).filter(([name]) => names.includes(name)))

const unwrap: Rewrite = ({url, authorizationUrl, value}) => url ?? authorizationUrl ?? value

const nestPlan: Rewrite = body => {
  const {plan = body} = body
  if (!isObject(plan)) return undefined
  return {id: plan.id, todayPlan: {...plan, id: undefined, date: `${String(plan.date)}T00:00:00Z`}}
}

const formats: [Rewrite, string][] = [
  [
    removeBody,
    `POST /auth/resend-email-verification
    PATCH /workspaces/:id
    POST /tasks/series
    PATCH /tasks/series/:id
    POST /events/series
    PATCH /events/series/:id
    POST /note-sharing/invites/:token/accept
    POST /workspace-sharing/invites/:token/accept
    POST /task-runs/:id/input
    POST /task-runs/:id/cancel
    POST /ai/workspaces/create/confirm
    PATCH /booking-links/:id`,
  ],
  [() => 'OK', 'POST /auth/register/email'],
  [body => pick(body, ['accessToken', 'deviceSessionToken']), 'POST /auth/session/refresh'],
  [
    unwrap,
    `POST /auth/link/google/start
    GET /auth/link/telegram/oidc/start
    GET /audio/realtime-token`,
  ],
  [(body, {body: change}) => pick(body, Object.keys(change as Fields)), 'PATCH /user-settings'],
  [
    nestPlan,
    `GET /ai-plan
    POST /ai-plan`,
  ],
  [
    wrapIn('result'),
    `POST /ai-plan/generate
    GET /workspaces/:id/pm/state
    POST /workspaces/:id/pm/assessment
    GET /pm/portfolio/state
    POST /pm/portfolio/summary
    POST /notes/organize`,
  ],
  [
    wrapIn('data'),
    `POST /ai/next-step/generate
    POST /ai/next-step/regenerate
    POST /ai/next-step/:id/regenerate
    POST /tasks/:id/help-execute
    GET /task-help-runs/:id`,
  ],
  [
    wrapIn('items'),
    `GET /ai-agents
    GET /booking-links`,
  ],
  [wrapIn('agents'), 'GET /ai-agents/workspaces/:id'],
  [
    wrapIn('agent'),
    `GET /ai-agents/:id
    POST /ai-agents
    PATCH /ai-agents/:id`,
  ],
  [wrapIn('taskRun'), 'GET /task-runs/:id'],
  [wrapIn('link'), 'POST /booking-links'],
  [wrapIn('availability'), 'GET /booking-links/:slug/availability'],
  [
    wrapIn('access'),
    `GET /note-sharing/access/:id
    GET /workspace-sharing/access/:id`,
  ],
  [
    wrapIn('data', 'invite'),
    `GET /note-sharing/invites/:token
    GET /workspace-sharing/invites/:token`,
  ],
]

const rewrites = formats.map(([rewrite, addresses]) => {
  const patterns = addresses.trim().split(/\s*\n\s*/)
  const address = new RegExp(`^(${patterns.join('|').replaceAll(/:\w+/g, '[^/]+')})$`)
  return {rewrite, address}
})

/** Only these requests support idempotency keys. */
const IDEMPOTENT = /^POST (\/events|\/workspaces|\/ai\/workspaces\/create\/confirm)$/

/** Error codes that the app distinguishes. */
const KNOWN_CODES: unknown[] = [
  'AI_CONSENT_REQUIRED',
  'EMPTY_TRANSCRIPTION',
  'VIDEO_HAS_NO_AUDIO',
  'NO_INPUT',
]
const KNOWN_MESSAGES = /verified|already/i

const SIGN_IN = /^\/auth\/(login\/email|confirm\/email|exchange)$/

/** If one of these fields is missing, the app keeps its current value, so a null must not be omitted. */
const KEPT_WHEN_MISSING = ['summary', 'members', 'collaborators']

/** Other clients send a date without a time as midnight in the user's time zone. */
const toLocalMidnight = (moment: unknown, timeZone: string) =>
  toIsoString(getStartOfDay(timeZone, instantToLocalDate(timeZone, Date.parse(moment as string))))

function rewriteRecord(record: unknown, timeZone: string): unknown {
  if (Array.isArray(record)) return record.map(item => rewriteRecord(item, timeZone))
  if (!isObject(record)) return record
  const present = Object.entries(record).filter(
    ([name, value]) => value !== null || !record.id || KEPT_WHEN_MISSING.includes(name),
  )
  const fields: Fields = {...Object.fromEntries(present), unknownField: {version: 1}}
  if (record.scheduledHasTime === false && record.scheduledAt)
    fields.scheduledAt = toLocalMidnight(record.scheduledAt, timeZone)
  if (record.deadlineHasTime === false && record.deadline)
    fields.deadline = toLocalMidnight(record.deadline, timeZone)
  return fields
}

export function createOtherService<Local extends Service>(service: Local): Local {
  let refusals = 0

  function rewriteRefusal(body: unknown, status: number) {
    const {code, message} = isObject(body) ? body : {}
    if (KNOWN_MESSAGES.test(String(message)) || (isObject(body) && body.runId)) return body
    if (KNOWN_CODES.includes(code) || status >= 500) return {code}
    const bodies = [undefined, {code}, {message: ['Refused']}, {error: 'Refused'}, 'Refused']
    return bodies[refusals++ % bodies.length]
  }

  function rewriteReply(request: ServiceRequest, reply: ServiceReply): ServiceReply {
    const {body, status, headers} = reply
    // HTML pages and files stay unchanged.
    if (headers?.['content-type']) return reply
    // The wrong content type, because the API doesn't promise one.
    const mislabelled = {...reply, headers: {'content-type': 'text/html', ...headers}}
    if (status >= 400) return {...mislabelled, body: rewriteRefusal(body, status)}
    if (SIGN_IN.test(request.path)) {
      const {accessToken, deviceSessionToken} = body as Record<string, string>
      const headers = {...mislabelled.headers, 'x-access-token': ` ${accessToken} `}
      return {...mislabelled, headers, body: {deviceSessionToken}}
    }
    const address = `${request.method} ${request.path}`
    const form = rewrites.find(row => row.address.test(address))
    const record = rewriteRecord(body, request.headers['x-timezone'] ?? 'UTC')
    const content = form ? form.rewrite(record as Fields, request) : record
    if (content === undefined) return {...mislabelled, status: 204, body: undefined}
    return {...mislabelled, body: Array.isArray(content) && content.length === 0 ? null : content}
  }

  function withoutIdempotencyKey(request: ServiceRequest): ServiceRequest {
    if (IDEMPOTENT.test(`${request.method} ${request.path}`)) return request
    const {'idempotency-key': _key, 'x-mutation-id': _id, ...headers} = request.headers
    return {...request, headers}
  }

  return {
    ...service,
    handle: request => rewriteReply(request, service.handle(withoutIdempotencyKey(request))),
    handleAsync: async request =>
      rewriteReply(request, await service.handleAsync(withoutIdempotencyKey(request))),
  }
}
