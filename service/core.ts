import {DatabaseSync, type StatementSync} from 'node:sqlite'
import {accountTimeZone, confirmSession} from './accounts'
import {createControl} from './control'
import {ConnectionLost, failure, ServiceFailure} from './failure'
import {families as allFamilies} from './families'
import {createRouter} from './router'
import {createAccessTokens, tokensSchema} from './tokens'
import type {
  Connection,
  Context,
  Family,
  Mail,
  Service,
  ServiceLocale,
  ServiceOptions,
  ServiceReply,
  ServiceRequest,
} from './types'

const ACCESS_TOKEN_LIFETIME_MS = 15 * 60_000
const IDEMPOTENCY_MEMORY_MS = 30 * 24 * 60 * 60_000

const coreSchema = `
  CREATE TABLE IF NOT EXISTS idempotent_replies (
    userId TEXT NOT NULL, key TEXT NOT NULL, call TEXT NOT NULL,
    status INTEGER NOT NULL, body TEXT, createdAt INTEGER NOT NULL,
    PRIMARY KEY (userId, key, call)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS mails (
    id INTEGER PRIMARY KEY, recipient TEXT NOT NULL, subject TEXT NOT NULL,
    text TEXT NOT NULL, link TEXT, sentAt TEXT NOT NULL
  );
`

/** Keeps prepared statements by their text; thousands of requests a second would prepare them anew. */
class Database extends DatabaseSync {
  private readonly statements = new Map<string, StatementSync>()

  override prepare(sql: string) {
    let statement = this.statements.get(sql)
    if (!statement) {
      statement = super.prepare(sql)
      this.statements.set(sql, statement)
    }
    return statement
  }
}

function openDatabase(path: string) {
  const db = new Database(path, {timeout: 5000})
  // A confirmed write is on the disk before its reply leaves, whatever happens to the process.
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;')
  return db
}

const knownTimeZones = new Map<string, boolean>()

function isTimeZone(name: string) {
  let known = knownTimeZones.get(name)
  if (known === undefined) {
    try {
      Intl.DateTimeFormat('en', {timeZone: name})
      known = true
    } catch {
      known = false
    }
    if (knownTimeZones.size < 1000) knownTimeZones.set(name, known)
  }
  return known
}

const timeZoneOf = (name: string | undefined) => (name && isTimeZone(name) ? name : 'UTC')

const localeOf = (name: string | undefined): ServiceLocale =>
  name === 'en' || name === 'es' ? name : 'ru'

function uuid(randomBytes: ServiceOptions['randomBytes']) {
  const bytes = Buffer.from(randomBytes(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  const hex = bytes.toString('hex')
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    hex.slice(12, 16),
    hex.slice(16, 20),
    hex.slice(20),
  ].join('-')
}

function isReply(value: unknown): value is ServiceReply {
  return (
    typeof value === 'object' &&
    value !== null &&
    typeof (value as ServiceReply).status === 'number' &&
    Object.keys(value).every(key => key === 'status' || key === 'body' || key === 'headers')
  )
}

const asReply = (result: unknown): ServiceReply =>
  isReply(result) ? result : result === undefined ? {status: 204} : {status: 200, body: result}

const refusal = (error: ServiceFailure): ServiceReply => ({
  status: error.status,
  body: {message: error.message, ...(error.code === undefined ? {} : {code: error.code})},
})

/** What the other side of a wire would have got. */
const overTheWire = (value: unknown): unknown =>
  value === undefined ? undefined : JSON.parse(JSON.stringify(value))

interface Caller {
  userId: string
  sessionId: string
}

const nobody: Caller = {userId: '', sessionId: ''}

export function createService(
  options: ServiceOptions,
  families: readonly Family[] = allFamilies,
): Service {
  const {now, randomBytes} = options
  const db = openDatabase(options.databasePath)
  db.exec(tokensSchema + coreSchema)
  for (const family of families) if (family.schema) db.exec(family.schema)
  db.prepare('DELETE FROM idempotent_replies WHERE createdAt < ?').run(
    now() - IDEMPOTENCY_MEMORY_MS,
  )

  const tokens = createAccessTokens(db, randomBytes, now)
  const newId = () => uuid(randomBytes)
  const connections = new Map<string, Connection & {deliver: Connection['send']}>()
  const control = options.control
    ? createControl({
        db,
        push: (userIds, event, payload) => deliver({userIds, event, payload}),
        runAs: (userId, request) => answer(request, {userId, sessionId: ''}),
      })
    : undefined
  const findRoute = createRouter(families.flatMap(family => family.routes))
  const socketHandlers = new Map(families.flatMap(family => Object.entries(family.socket ?? {})))

  const reportError = (error: unknown, request: Pick<ServiceRequest, 'method' | 'path'>) => {
    if (options.onError) options.onError(error, request)
    else console.error(`${request.method} ${request.path} broke:`, error)
  }

  interface OutgoingEvent {
    userIds?: readonly string[]
    connectionId?: string
    event: string
    payload: unknown
  }

  function deliver({userIds, connectionId, event, payload}: OutgoingEvent) {
    const text = JSON.stringify(payload)
    for (const connection of connections.values()) {
      const isMeant = connectionId
        ? connection.id === connectionId
        : userIds?.includes(connection.userId)
      if (!isMeant || control?.withholds(event)) continue
      try {
        connection.deliver(event, text === undefined ? undefined : JSON.parse(text))
      } catch (error) {
        reportError(error, {method: 'EVENT', path: event})
      }
    }
  }

  /** Everything in `work` is kept or nothing is; events and mails leave only after it has been kept. */
  function inTransaction<Result>(
    caller: Caller,
    surroundings: {timeZone: string; locale: ServiceLocale},
    work: (
      context: Omit<Context, 'request' | 'params'>,
      send: (event: OutgoingEvent) => void,
    ) => Result,
  ): Result {
    const events: OutgoingEvent[] = []
    const mails: Mail[] = []
    const context = {
      ...caller,
      ...surroundings,
      db,
      now,
      newId,
      randomBytes,
      options,
      push: (userIds: readonly string[], event: string, payload: unknown) =>
        void events.push({userIds, event, payload}),
      mail: (mail: Omit<Mail, 'sentAt'>) =>
        void mails.push({...mail, sentAt: new Date(now()).toISOString()}),
      issueAccessToken: (session: {userId: string; sessionId: string; generation: number}) =>
        tokens.sign(
          {sub: session.userId, sid: session.sessionId, gen: session.generation, jti: newId()},
          control?.accessTokenLifetimeMs ??
            options.accessTokenLifetimeMs ??
            ACCESS_TOKEN_LIFETIME_MS,
        ),
    }
    let result: Result
    db.exec('BEGIN')
    try {
      result = work(context, event => void events.push(event))
      for (const mail of mails) {
        db.prepare(
          'INSERT INTO mails (recipient, subject, text, link, sentAt) VALUES (?, ?, ?, ?, ?)',
        ).run(mail.to, mail.subject, mail.text, mail.link ?? null, mail.sentAt)
      }
      db.exec('COMMIT')
    } catch (error) {
      db.exec('ROLLBACK')
      throw error
    }
    for (const mail of mails) options.onMail?.(mail)
    for (const event of events) deliver(event)
    return result
  }

  function callerOf(accessToken: string): Caller {
    const claims = tokens.read(accessToken)
    if (!claims || !confirmSession(db, claims)) throw failure(401, 'The session has ended')
    return {userId: claims.sub, sessionId: claims.sid}
  }

  function answer(request: ServiceRequest, knownCaller?: Caller): ServiceReply {
    try {
      const match = findRoute(request.method, request.path)
      if (!match) throw failure(404, 'There is nothing at this address')
      const {route, params} = match
      const authorization = request.headers.authorization ?? ''
      const caller =
        knownCaller ?? (route.isPublic ? nobody : callerOf(authorization.replace(/^Bearer /, '')))
      const surroundings = {
        timeZone: timeZoneOf(request.headers['x-timezone']),
        locale: localeOf(request.headers['x-locale']),
      }
      const key =
        caller.userId && request.method !== 'GET'
          ? (request.headers['idempotency-key'] ?? request.headers['x-mutation-id'])
          : undefined
      return inTransaction(caller, surroundings, context => {
        const call = `${request.method} ${request.path}`
        const known =
          key &&
          db
            .prepare(
              'SELECT status, body FROM idempotent_replies WHERE userId = ? AND key = ? AND call = ?',
            )
            .get(caller.userId, key, call)
        if (known) {
          const {status, body} = known as {status: number; body: string | null}
          return {status, body: body === null ? undefined : JSON.parse(body)}
        }
        const reply = asReply(route.handle({...context, request, params}))
        if (key && reply.status < 300) {
          db.prepare(
            'INSERT INTO idempotent_replies (userId, key, call, status, body, createdAt) VALUES (?, ?, ?, ?, ?, ?)',
          ).run(caller.userId, key, call, reply.status, JSON.stringify(reply.body) ?? null, now())
        }
        return reply
      })
    } catch (error) {
      if (error instanceof ServiceFailure) return refusal(error)
      reportError(error, request)
      return {status: 500, body: {message: 'The service failed'}}
    }
  }

  return {
    handle(request) {
      if (!control) return answer(request)
      if (request.path.startsWith('/control/')) return control.handleLever(request)
      return control.handle(request, () => answer(request))
    },

    connect(auth, deliverTo) {
      if (control?.refusesHandshake()) throw failure(503, 'The handshake was refused')
      const {userId, sessionId} = callerOf(auth.accessToken)
      const connection = {
        id: newId(),
        userId,
        fingerprint: auth.fingerprint,
        send: deliverTo,
        deliver: deliverTo,
      }
      connections.set(connection.id, connection)
      return {
        emit(event, payload) {
          const handler = socketHandlers.get(event)
          const rule = control?.takeEmitRule(event)
          if (rule?.reply !== undefined) return rule.reply
          if (!handler) return {ok: false, message: 'Unknown event'}
          try {
            const surroundings = {
              timeZone: timeZoneOf(accountTimeZone(db, userId)),
              locale: 'ru' as const,
            }
            const result = inTransaction({userId, sessionId}, surroundings, (context, send) =>
              handler(
                {
                  ...context,
                  connection: {
                    id: connection.id,
                    userId,
                    fingerprint: auth.fingerprint,
                    send: (name, content) =>
                      send({connectionId: connection.id, event: name, payload: content}),
                  },
                },
                overTheWire(payload),
              ),
            )
            if (rule?.isWithheld) throw new ConnectionLost()
            return overTheWire(result)
          } catch (error) {
            if (error instanceof ConnectionLost) throw error
            if (!(error instanceof ServiceFailure))
              reportError(error, {method: 'EMIT', path: event})
            return {
              ok: false,
              message: error instanceof ServiceFailure ? error.message : 'The service failed',
            }
          }
        },
        disconnect: () => void connections.delete(connection.id),
      }
    },

    control,
    close: () => db.close(),
  }
}
