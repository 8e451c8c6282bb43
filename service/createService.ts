import {createPasswords} from './accounts/passwords'
import {getAccountRegion} from './accounts/profile'
import {validateSession} from './accounts/sessions'
import {createAccessTokens} from './accounts/tokens'
import {createBodyLimitLookup} from './bodyLimit'
import {createTestControl, type TestControl} from './testControl'
import {inTransaction, openDatabase} from './database'
import {ConnectionLost, serviceError, toErrorReply, ServiceError} from './serviceError'
import {serviceModules as allModules} from './modules'
import {createIdempotency} from './idempotency'
import {MINUTE, toIsoString} from './records/time'
import {createRouter} from './router'
import {runSlowWorkSync, createSlowWorkRunner, SlowWorkPending} from './slowWork'
import {parseLocale, parseTimeZone} from './callerInfo'
import type {
  Connection,
  ServiceModule,
  Mail,
  Service,
  ServiceLocale,
  ServiceOptions,
  ServiceReply,
  ServiceRequest,
  RunSlowWork,
  ServiceContext,
} from './types'
import {isInvalidPayload, jsonRoundTrip} from './payload'

const ACCESS_TOKEN_LIFETIME_MS = 15 * MINUTE
/**
 * Per device session. A browser has one for each tab and each open note, and every event is sent to all of
 * them.
 */
const MAX_CONNECTIONS = 30

function uuid(randomBytes: ServiceOptions['randomBytes']) {
  const bytes = Buffer.from(randomBytes(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return bytes.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}

function isReply(value: unknown): value is ServiceReply {
  return (
    typeof value === 'object' &&
    value !== null &&
    typeof (value as ServiceReply).status === 'number' &&
    Object.keys(value).every(key => key === 'status' || key === 'body' || key === 'headers')
  )
}

const bearerToken = (headers: ServiceRequest['headers']) =>
  headers.authorization?.replace(/^Bearer /, '') ?? ''

const toReply = (result: unknown): ServiceReply =>
  isReply(result) ? result : result === undefined ? {status: 204} : {status: 200, body: result}

interface Caller {
  userId: string
  sessionId: string
  timeZone: string
  locale: ServiceLocale
  runSlowWork?: RunSlowWork
}

interface OpenConnection extends Connection {
  sessionId: string
  end: () => void
}

export interface LocalService extends Service {
  /** The test control, for tests in the same process. Set only with `control: true`. */
  control?: TestControl
}

export function createService(
  options: ServiceOptions,
  modules: readonly ServiceModule[] = allModules,
): LocalService {
  const {now, randomBytes} = options
  const db = openDatabase(options.databasePath)
  const tokens = createAccessTokens(db, randomBytes, now)
  const runIdempotently = createIdempotency(db)
  for (const {schema, upgrade} of modules) {
    if (schema) db.exec(schema)
    upgrade?.(db)
  }

  const findRoute = createRouter(modules.flatMap(module => module.routes))
  const socketHandlers = new Map(modules.flatMap(module => Object.entries(module.socket ?? {})))
  const connections = new Map<string, OpenConnection>()
  const passwordsFor = createPasswords(options)
  const newId = () => uuid(randomBytes)
  const control = options.control
    ? createTestControl({
        db,
        workAs: (userId, work) => runInTransaction(callerWithoutRequest(userId, ''), work),
        requestAs: (userId, request) => handleRequest(request, {knownUserId: userId}),
        endConnections: userId =>
          endConnections(connection => !userId || connection.userId === userId),
      })
    : undefined

  const reportError = (error: unknown, request: Pick<ServiceRequest, 'method' | 'path'>) => {
    if (options.onError) options.onError(error, request)
    else console.error(`${request.method} ${request.path} broke:`, error)
  }

  function deliver(matches: (connection: Connection) => boolean, event: string, payload: unknown) {
    const text = JSON.stringify(payload)
    for (const connection of connections.values()) {
      if (!matches(connection) || control?.withholds(event)) continue
      try {
        connection.send(event, text === undefined ? undefined : JSON.parse(text))
      } catch (error) {
        reportError(error, {method: 'EVENT', path: event})
      }
    }
  }

  function endConnections(matches: (connection: OpenConnection) => boolean) {
    for (const connection of connections.values()) {
      if (!matches(connection)) continue
      connections.delete(connection.id)
      connection.end()
    }
  }

  /** Runs `work` in a transaction. Events, mails and disconnects wait for the commit. */
  function runInTransaction<Result>(
    caller: Caller,
    work: (context: ServiceContext, afterCommit: (step: () => void) => void) => Result,
  ): Result {
    const steps: (() => void)[] = []
    const afterCommit = (step: () => void) => void steps.push(step)
    const runSlowWork = caller.runSlowWork ?? runSlowWorkSync
    const context: ServiceContext = {
      ...caller,
      runSlowWork,
      passwords: passwordsFor(runSlowWork),
      db,
      now,
      newId,
      randomBytes,
      options,
      push: (userIds, event, payload, except) =>
        afterCommit(() =>
          deliver(({id, userId}) => id !== except?.id && userIds.includes(userId), event, payload),
        ),
      mail(content) {
        // Names of records can hold line breaks, which would add headers to the mail.
        const subject = content.subject.replaceAll(/[\s\p{Cc}]+/gu, ' ').trim()
        const mail: Mail = {...content, subject, sentAt: toIsoString(now())}
        afterCommit(() => {
          control?.keepMail(mail)
          options.onMail?.(mail)
        })
      },
      endConnections: sessionId =>
        afterCommit(() => endConnections(connection => connection.sessionId === sessionId)),
      issueAccessToken: ({userId, sessionId, generation}) =>
        tokens.sign(
          {sub: userId, sid: sessionId, gen: generation, jti: newId()},
          control?.accessTokenLifetimeMs ??
            options.accessTokenLifetimeMs ??
            ACCESS_TOKEN_LIFETIME_MS,
        ),
    }
    const result = inTransaction(db, () => work(context, afterCommit))
    for (const step of steps) step()
    return result
  }

  function sessionOf(accessToken: string, options?: {allowExpired: boolean}) {
    const claims = tokens.read(accessToken, options)
    if (!claims || !validateSession(db, claims)) throw serviceError(401, 'The session has ended')
    return {userId: claims.sub, sessionId: claims.sid}
  }

  const callerWithoutRequest = (userId: string, sessionId: string): Caller => ({
    userId,
    sessionId,
    ...getAccountRegion(db, userId),
  })

  function handleRequest(
    request: ServiceRequest,
    {knownUserId, runSlowWork}: {knownUserId?: string; runSlowWork?: RunSlowWork} = {},
  ): ServiceReply {
    try {
      if (isInvalidPayload(request.body, {mayHoldFiles: true}))
        throw serviceError(400, 'The request can’t be read')
      const match = findRoute(request.method, request.path)
      if (!match) throw serviceError(404, 'There is nothing at this address', 'NO_SUCH_ADDRESS')
      const {route, params} = match
      const session =
        knownUserId !== undefined
          ? {userId: knownUserId, sessionId: ''}
          : route.isPublic
            ? {userId: '', sessionId: ''}
            : sessionOf(bearerToken(request.headers))
      const caller = {
        ...session,
        timeZone: parseTimeZone(request.headers['x-timezone']),
        locale: parseLocale(request.headers['x-locale']),
        runSlowWork,
      }
      return runInTransaction(caller, context =>
        runIdempotently(caller, request, () =>
          toReply(route.handle({...context, request, params})),
        ),
      )
    } catch (error) {
      if (error instanceof SlowWorkPending) throw error
      if (error instanceof ServiceError) return toErrorReply(error)
      reportError(error, request)
      return {status: 500, body: {message: 'The service failed'}}
    }
  }

  async function handleRequestAsync(request: ServiceRequest): Promise<ServiceReply> {
    const runSlowWork = createSlowWorkRunner()
    for (;;) {
      try {
        return handleRequest(request, {runSlowWork})
      } catch (error) {
        if (!(error instanceof SlowWorkPending)) throw error
        try {
          await error.work()
        } catch (reason) {
          if (reason instanceof ServiceError) return toErrorReply(reason)
          throw reason
        }
      }
    }
  }

  /** Returns either a test's reply, or a function that changes the service's reply. */
  const interceptRequest = (
    request: ServiceRequest,
  ): ServiceReply | ((reply: ServiceReply) => ServiceReply) =>
    control ? control.interceptRequest(request) : reply => reply

  function handleSocketEvent(connection: OpenConnection, event: string, payload: unknown): unknown {
    const handler = socketHandlers.get(event)
    try {
      if (!handler) throw serviceError(404, 'There is no such event')
      if (isInvalidPayload(payload)) throw serviceError(400, 'The event can’t be read')
      const caller = callerWithoutRequest(connection.userId, connection.sessionId)
      const result = runInTransaction(caller, (context, afterCommit) => {
        const send: Connection['send'] = (name, content) =>
          afterCommit(() => deliver(({id}) => id === connection.id, name, content))
        return handler({...context, connection: {...connection, send}}, jsonRoundTrip(payload))
      })
      return jsonRoundTrip(result)
    } catch (error) {
      if (error instanceof ServiceError) return {ok: false, message: error.message}
      reportError(error, {method: 'EMIT', path: event})
      return {ok: false, message: 'The service failed'}
    }
  }

  return {
    handle(request) {
      const intercepted = interceptRequest(request)
      return typeof intercepted === 'function' ? intercepted(handleRequest(request)) : intercepted
    },

    async handleAsync(request) {
      const intercepted = interceptRequest(request)
      return typeof intercepted === 'function'
        ? intercepted(await handleRequestAsync(request))
        : intercepted
    },

    // Expired tokens are accepted here: if a large upload were cut off, the device might never read that its
    // token has expired.
    getBodyLimit: createBodyLimitLookup(
      findRoute,
      ({headers}) => sessionOf(bearerToken(headers), {allowExpired: true}).userId,
    ),

    connect({accessToken, fingerprint}, send, end = () => {}) {
      if (control?.refusesHandshake()) throw serviceError(503, 'The handshake was refused')
      const session = sessionOf(accessToken)
      const open = [...connections.values()].filter(
        ({sessionId}) => sessionId === session.sessionId,
      )
      if (open.length >= MAX_CONNECTIONS)
        throw serviceError(429, 'The session has too many connections')
      const connection = {id: newId(), ...session, fingerprint, send, end}
      connections.set(connection.id, connection)
      return {
        userId: connection.userId,
        emit(event, payload) {
          const rule = control?.consumeEmitRule(event)
          if (rule?.reply !== undefined) return rule.reply
          const result = handleSocketEvent(connection, event, payload)
          if (rule?.isWithheld) throw new ConnectionLost()
          return result
        },
        disconnect: () => void connections.delete(connection.id),
      }
    },

    control,

    tick() {
      const systemCaller: Caller = {userId: '', sessionId: '', timeZone: 'UTC', locale: 'ru'}
      const attempt = <Result>(work: (context: ServiceContext) => Result) => {
        try {
          return runInTransaction(systemCaller, context => work(context))
        } catch (error) {
          reportError(error, {method: 'TICK', path: ''})
          return undefined
        }
      }
      for (const {tick} of modules) if (tick) for (const step of attempt(tick) ?? []) attempt(step)
    },

    close: () => db.close(),
  }
}
