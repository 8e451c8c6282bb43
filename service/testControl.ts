/** Steers the service for tests and demos: other replies, lost ones, events out of nowhere, another device. */
import type {DatabaseSync} from 'node:sqlite'
import {ConnectionLost, serviceError, toErrorReply, ServiceError} from './serviceError'
import {type NewNotification, notify} from './notifications'
import type {Role} from './records/access'
import {changeRole} from './records/members'
import {type HelpState, setTaskHelp} from './records/taskHelp'
import {putRun, type RunState} from './records/taskRuns'
import type {SpeechScript} from './speech/speechModelStub'
import type {Mail, ServiceReply, ServiceRequest, ServiceContext} from './types'
import {jsonRoundTrip} from './payload'

interface Interception {
  /** Any method when left out. */
  method?: string
  /** "/tasks/*": "*" stands for one part, "**" at the end for all that follows. */
  path: string
  /** How many calls it meets: 1 when left out. */
  times?: number
  /** Answers with this status and doesn't carry the request out. */
  status?: number
  body?: unknown
  /** With `status`: an HTML page as something on the way to the service would send it. */
  page?: string
  /** "request": it never arrives. "reply": it is carried out, but the client doesn't hear so. */
  loses?: 'request' | 'reply'
  /** How long the client waits for the reply, or until it notices the loss. */
  delayMs?: number
  /** Laid over the reply's body: {"id": "another"}. */
  replaces?: Record<string, unknown>
  /** Left out of the reply's body. */
  omits?: string[]
}

interface EmitInterception {
  event: string
  times?: number
  /** Acknowledges with this and doesn't run the handler. */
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
  /** An account's id or e-mail address. */
  account: string
  method: string
  path: string
  body?: unknown
  headers?: Record<string, string>
}

const REQUESTS_KEPT = 10_000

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

/** Takes the first rule that fits and uses it up. */
function consumeRule<Rule extends {times?: number}>(rules: Rule[], fits: (rule: Rule) => boolean) {
  const index = rules.findIndex(fits)
  const rule = rules[index]
  if (!rule) return undefined
  const left = (rule.times ?? 1) - 1
  if (left > 0) rules[index] = {...rule, times: left}
  else rules.splice(index, 1)
  return rule
}

function altered(reply: ServiceReply, rule: Interception): ServiceReply {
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
  /** Of one account, or all. */
  endConnections: (userId?: string) => void
}

export function createTestControl(inside: ControlDependencies) {
  const {db} = inside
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

  /** What a test may ask for, here or through POST /control/{name} with the argument as its body. */
  const commands = {
    intercept: (rule: Interception) => void interceptions.push(rule),
    interceptEmits: (rule: EmitInterception) => void emitInterceptions.push(rule),
    /** The next events of this name reach nobody. */
    withholdEvents: (rule: {event: string; times?: number}) => void withheldEvents.push(rule),
    refuseHandshakes: ({times}: {times: number}) => void (handshakesToRefuse = times),
    /** For the tokens signed from now on; the usual one again when left out. */
    setAccessTokenLifetime: ({ms}: {ms?: number}) => void (accessTokenLifetimeMs = ms),
    /** Everything behaves as usual again; the requests received stay readable. */
    reset() {
      interceptions = []
      emitInterceptions = []
      withheldEvents = []
      handshakesToRefuse = 0
      accessTokenLifetimeMs = undefined
      speechScript = undefined
    },
    /** What the speech sessions from now on are taken to hear and to do, in place of samples. */
    setSpeechScript: (script: SpeechScript) => void (speechScript = script),
    pushEvent({account, event, payload}: {account: string; event: string; payload: unknown}) {
      const userId = accountId(account)
      inside.workAs(userId, ({push}) => push([userId], event, payload))
    },
    /** A notification as the service would send it: in the list, and told to the account's devices. */
    notify({account, ...notification}: NewNotification & {account: string}) {
      const userId = accountId(account)
      return inside.workAs(userId, context => notify(context, userId, notification))
    },
    /** As if the project's owner had done it, though the app gives nobody the role "admin". */
    setRole({account, workspaceId, role}: {account: string; workspaceId: string; role: Role}) {
      const memberId = accountId(account)
      inside.workAs(memberId, context => changeRole(context, workspaceId, memberId, role))
    },
    /** An agent's run as if it had come that far by itself. */
    setTaskRun({account, ...state}: RunState & {account: string}) {
      return inside.workAs(accountId(account), context => putRun(context, state))
    },
    /** The help with a task in any state; it stays there until it is answered or cancelled. */
    setTaskHelp: (state: HelpState) => inside.workAs('', context => setTaskHelp(context, state)),
    dropConnections: ({account}: {account?: string} = {}) =>
      inside.endConnections(account === undefined ? undefined : accountId(account)),
    /** A request as another device of the account would make it. */
    requestAs: ({account, method, path, body, headers = {}}: RequestAs): ServiceReply => {
      const [address = '', query] = path.split('?')
      return inside.requestAs(accountId(account), {
        method,
        path: address,
        query: new URLSearchParams(query),
        headers,
        body: jsonRoundTrip(body),
      })
    },
    /** The latest requests, oldest first. */
    requests: ({method, path}: {method?: string; path?: string} = {}) =>
      received.filter(
        request => (!method || request.method === method) && (!path || matches(path, request.path)),
      ),
    forgetRequests: () => void (received = []),
    /** Since the start, oldest first. */
    mails: ({to}: {to?: string} = {}) => sentMails.filter(mail => !to || mail.to === to),
  }

  /** POST /control/{name of a lever} */
  function runControlCommand(request: ServiceRequest): ServiceReply {
    const name = request.path.slice('/control/'.length)
    const lever = Object.hasOwn(commands, name)
      ? commands[name as keyof typeof commands]
      : undefined
    if (request.method !== 'POST' || !lever) {
      return {status: 404, body: {message: `The levers are: ${Object.keys(commands).join(', ')}`}}
    }
    try {
      const result = (lever as (argument: unknown) => unknown)(request.body ?? {})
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
    takeEmitRule: (event: string) => consumeRule(emitInterceptions, rule => rule.event === event),
    /** Answers a request as the rules want it, or says what is to become of the service's own reply. */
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
      if (received.length > REQUESTS_KEPT) received = received.slice(REQUESTS_KEPT / 2)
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
        return altered(reply, rule)
      }
    },
  }
}

export type TestControl = ReturnType<typeof createTestControl>
