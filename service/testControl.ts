/**
 * Controls the service in tests and demos: replaces and drops replies, sends events, and acts as another
 * device.
 */
import type {DatabaseSync} from 'node:sqlite'
import {ConnectionLost, serviceError, toErrorReply, ServiceError} from './serviceError'
import {type NewNotification, notify} from './notifications'
import type {Role} from './records/access'
import {changeRole} from './records/members'
import {type HelpState, setTaskHelp} from './records/taskHelp'
import {setRunState, type RunState} from './records/taskRuns'
import type {SpeechScript} from './speech/speechModelStub'
import type {Mail, ServiceReply, ServiceRequest, ServiceContext} from './types'
import {jsonRoundTrip} from './payload'

interface Interception {
  /** If undefined, any method matches. */
  method?: string
  /** For example "/tasks/*". "*" matches one part, "**" at the end any number of parts. */
  path: string
  /** How many requests the rule applies to. The default is 1. */
  times?: number
  /** Replies with this status without processing the request. */
  status?: number
  body?: unknown
  /** With `status`: replies with an HTML page, as a proxy would. */
  page?: string
  /** "request" drops the request before it is processed, "reply" drops only the reply. */
  loses?: 'request' | 'reply'
  /** How long the client waits for the reply, or until it notices the lost connection. */
  delayMs?: number
  /** Overrides fields of the reply's body. */
  replaces?: Record<string, unknown>
  /** Fields to remove from the reply's body. */
  omits?: string[]
}

interface EmitInterception {
  event: string
  times?: number
  /** Acknowledges the event with this value without running its handler. */
  reply?: unknown
  /** Runs the handler, but the client gets no acknowledgement. */
  isWithheld?: boolean
}

interface ReceivedRequest {
  method: string
  path: string
  query: string
  headers: Record<string, string | undefined>
  body: unknown
}

interface RequestAs {
  /** A user ID or an email address. */
  account: string
  method: string
  path: string
  body?: unknown
  headers?: Record<string, string>
}

const MAX_STORED_REQUESTS = 10_000

const partsOf = (path: string) => path.split('/')

function matches(pattern: string, path: string) {
  const wanted = partsOf(pattern)
  const given = partsOf(path)
  const isOpen = wanted.at(-1) === '**'
  if (isOpen) wanted.pop()
  return (
    (isOpen ? given.length >= wanted.length : given.length === wanted.length) &&
    wanted.every((part, index) => part === '*' || part === given[index])
  )
}

/** Returns the first matching rule and reduces its remaining uses. */
function consumeRule<Rule extends {times?: number}>(
  rules: Rule[],
  predicate: (rule: Rule) => boolean,
) {
  const index = rules.findIndex(predicate)
  const rule = rules[index]
  if (!rule) return undefined
  const left = (rule.times ?? 1) - 1
  if (left > 0) rules[index] = {...rule, times: left}
  else rules.splice(index, 1)
  return rule
}

function applyReplyRule(reply: ServiceReply, rule: Interception): ServiceReply {
  let body = reply.body
  if ((rule.replaces || rule.omits) && typeof body === 'object' && body !== null) {
    const left = Object.entries({...body, ...rule.replaces}).filter(
      ([name]) => !rule.omits?.includes(name),
    )
    body = Object.fromEntries(left)
  }
  return {...reply, body, delayMs: rule.delayMs}
}

interface ControlDependencies {
  db: DatabaseSync
  workAs: <Result>(userId: string, work: (context: ServiceContext) => Result) => Result
  requestAs: (userId: string, request: ServiceRequest) => ServiceReply
  /** Without a userId, ends all connections. */
  endConnections: (userId?: string) => void
}

export function createTestControl(dependencies: ControlDependencies) {
  const {db} = dependencies
  let interceptions: Interception[] = []
  let emitInterceptions: EmitInterception[] = []
  let withheldEvents: {event: string; times?: number}[] = []
  let handshakesToRefuse = 0
  let received: ReceivedRequest[] = []
  const sentMails: Mail[] = []
  let accessTokenLifetimeMs: number | undefined
  let speechScript: SpeechScript | undefined

  function accountId(account: string) {
    const row = db.prepare('SELECT id FROM users WHERE id = ? OR email = ?').get(account, account)
    if (!row) throw serviceError(404, `No account ${account}`)
    return row.id as string
  }

  /**
   * The commands for tests, called directly or through POST /control/{name} with the argument as the body.
   */
  const commands = {
    intercept: (rule: Interception) => void interceptions.push(rule),
    interceptEmits: (rule: EmitInterception) => void emitInterceptions.push(rule),
    /** Drops the next events with this name. */
    withholdEvents: (rule: {event: string; times?: number}) => void withheldEvents.push(rule),
    refuseHandshakes: ({times}: {times: number}) => void (handshakesToRefuse = times),
    /** Applies to tokens issued from now on. Without `ms`, resets the default. */
    setAccessTokenLifetime: ({ms}: {ms?: number}) => void (accessTokenLifetimeMs = ms),
    /** Removes all faults and settings that tests have added. The recorded requests are kept. */
    reset() {
      interceptions = []
      emitInterceptions = []
      withheldEvents = []
      handshakesToRefuse = 0
      accessTokenLifetimeMs = undefined
      speechScript = undefined
    },
    /** Replaces the samples in speech sessions started from now on. */
    setSpeechScript: (script: SpeechScript) => void (speechScript = script),
    pushEvent({account, event, payload}: {account: string; event: string; payload: unknown}) {
      const userId = accountId(account)
      dependencies.workAs(userId, ({push}) => push([userId], event, payload))
    },
    /** Adds a notification and pushes it to the account's devices. */
    notify({account, ...notification}: NewNotification & {account: string}) {
      const userId = accountId(account)
      return dependencies.workAs(userId, context => notify(context, userId, notification))
    },
    /** Changes a member's role, also to "admin", which the app can't assign. */
    setRole({account, workspaceId, role}: {account: string; workspaceId: string; role: Role}) {
      const memberId = accountId(account)
      dependencies.workAs(memberId, context => changeRole(context, workspaceId, memberId, role))
    },
    /** Sets the state of an agent's run. */
    setTaskRun({account, ...state}: RunState & {account: string}) {
      return dependencies.workAs(accountId(account), context => setRunState(context, state))
    },
    /** Sets the state of a task help run. It doesn't change until the run is answered or cancelled. */
    setTaskHelp: (state: HelpState) =>
      dependencies.workAs('', context => setTaskHelp(context, state)),
    dropConnections: ({account}: {account?: string} = {}) =>
      dependencies.endConnections(account === undefined ? undefined : accountId(account)),
    /** Sends a request as another device of the account. */
    requestAs: ({account, method, path, body, headers = {}}: RequestAs): ServiceReply => {
      const [address = '', query] = path.split('?')
      return dependencies.requestAs(accountId(account), {
        method,
        path: address,
        query: new URLSearchParams(query),
        headers,
        body: jsonRoundTrip(body),
      })
    },
    /** Returns the latest requests, oldest first. */
    requests: ({method, path}: {method?: string; path?: string} = {}) =>
      received.filter(
        request => (!method || request.method === method) && (!path || matches(path, request.path)),
      ),
    forgetRequests: () => void (received = []),
    /** Returns all mails since the start, oldest first. */
    mails: ({to}: {to?: string} = {}) => sentMails.filter(mail => !to || mail.to === to),
  }

  /** Handles POST /control/{command}. */
  function runControlCommand(request: ServiceRequest): ServiceReply {
    const name = request.path.slice('/control/'.length)
    const command = Object.hasOwn(commands, name)
      ? commands[name as keyof typeof commands]
      : undefined
    if (request.method !== 'POST' || !command) {
      return {status: 404, body: {message: `The levers are: ${Object.keys(commands).join(', ')}`}}
    }
    try {
      const result = (command as (argument: unknown) => unknown)(request.body ?? {})
      return {status: 200, body: result ?? null}
    } catch (error) {
      if (!(error instanceof ServiceError)) throw error
      return toErrorReply(error)
    }
  }

  return {
    ...commands,
    get accessTokenLifetimeMs() {
      return accessTokenLifetimeMs
    },
    speechScript: () => speechScript,
    keepMail: (mail: Mail) => void sentMails.push(mail),
    refusesHandshake() {
      if (handshakesToRefuse === 0) return false
      handshakesToRefuse -= 1
      return true
    },
    withholds: (event: string) =>
      consumeRule(withheldEvents, rule => rule.event === event) !== undefined,
    consumeEmitRule: (event: string) =>
      consumeRule(emitInterceptions, rule => rule.event === event),
    /** Returns the reply of a matching rule, or a function that changes the service's own reply. */
    interceptRequest(
      request: ServiceRequest,
    ): ServiceReply | ((reply: ServiceReply) => ServiceReply) {
      if (request.path.startsWith('/control/')) return runControlCommand(request)
      received.push({
        method: request.method,
        path: request.path,
        query: request.query.toString(),
        headers: request.headers,
        body: request.body,
      })
      if (received.length > MAX_STORED_REQUESTS) received = received.slice(MAX_STORED_REQUESTS / 2)
      const rule = consumeRule(
        interceptions,
        ({method, path}) => (!method || method === request.method) && matches(path, request.path),
      )
      if (!rule) return reply => reply
      if (rule.loses === 'request') throw new ConnectionLost(rule.delayMs)
      if (rule.status !== undefined && rule.page !== undefined) {
        const headers = {'content-type': 'text/html'}
        return {status: rule.status, body: rule.page, headers, delayMs: rule.delayMs}
      }
      if (rule.status !== undefined) {
        const body =
          rule.body ??
          (rule.status >= 400 ? {message: 'Refused by a test', code: 'TEST'} : undefined)
        return {status: rule.status, body, delayMs: rule.delayMs}
      }
      return reply => {
        if (rule.loses === 'reply') throw new ConnectionLost(rule.delayMs)
        return applyReplyRule(reply, rule)
      }
    },
  }
}

export type TestControl = ReturnType<typeof createTestControl>
