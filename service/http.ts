/** The HTTP server: parses requests for the service and sends its replies. */
import {randomUUID} from 'node:crypto'
import type {Socket} from 'node:net'
import {promisify} from 'node:util'
import {gzip} from 'node:zlib'
import {Hono, type HonoRequest} from 'hono'
import {bodyLimit} from 'hono/body-limit'
import {cors} from 'hono/cors'
import {RESPONSE_ALREADY_SENT} from '@hono/node-server/utils/response'
import type {HttpBindings} from '@hono/node-server'
import {ConnectionLost, serviceError, toErrorReply} from './serviceError'
import {createAccountThrottle} from './accountThrottle'
import {isOwnHost} from './callerInfo'
import {parseMultipartForm} from './parseMultipartForm'
import type {Service, ServiceReply} from './types'
import {serializeBody} from './payload'

const isOwnPage = (origin: string) => isOwnHost(URL.parse(origin)?.hostname ?? '')

const NOTE_PAGE_PATH = /^\/(notes\/image|media\/[^/]+)$/

/** Larger bodies of one account are read one at a time. */
const LARGE_BODY_BYTES = 16 * 1024 * 1024

const STALLED_UPLOAD_MS = 60_000

/**
 * Ends a large upload whose connection was lost, because it would hold up the account's next one. Called when its body
 * is read: the connection is also silent while the upload is queued or processed.
 */
function endIfStalled({incoming, outgoing}: HttpBindings) {
  incoming.setTimeout(STALLED_UPLOAD_MS)
  incoming.once('end', () => {
    if (!outgoing.headersSent) incoming.setTimeout(0)
  })
}

const isJson = (request: HonoRequest) =>
  request.header('content-type')?.startsWith('application/json') === true

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Parses the body. Only "application/json" is parsed as JSON: a foreign page can't send that type without a
 * CORS preflight.
 */
async function bodyOf(request: HonoRequest): Promise<unknown> {
  if (isJson(request)) {
    const text = await request.text()
    return text ? JSON.parse(text) : undefined
  }
  const type = request.header('content-type') ?? ''
  if (!type.startsWith('multipart/form-data')) return request.parseBody()
  const fields = parseMultipartForm(Buffer.from(await request.arrayBuffer()), type)
  if (!fields) throw new Error('The form can’t be read')
  return fields
}

function responseOf(reply: ServiceReply) {
  const {status, headers} = reply
  const content = serializeBody(reply)
  return new Response(content, {
    status: content === null && status === 200 ? 204 : status,
    headers: {'x-request-id': randomUUID(), 'content-type': 'application/json', ...headers},
  })
}

const compress = promisify(gzip)

const MIN_COMPRESSED_LENGTH = 32 * 1024

/**
 * Compresses long replies. The first sync contains a year of similar occurrences, which would take almost a
 * minute on a slow connection.
 */
async function compressReply(reply: ServiceReply, request: Request): Promise<ServiceReply> {
  const body = serializeBody(reply)
  if (typeof body !== 'string') return reply
  const headers = {'content-type': 'application/json', ...reply.headers}
  const acceptsGzip = /\bgzip\b/.test(request.headers.get('accept-encoding') ?? '')
  if (body.length < MIN_COMPRESSED_LENGTH || !acceptsGzip) return {...reply, body, headers}
  return {...reply, body: await compress(body), headers: {...headers, 'content-encoding': 'gzip'}}
}

export function logUnlessConnectionReset(error: NodeJS.ErrnoException) {
  if (error.code !== 'ECONNRESET') console.error(error)
}

export function createHttpApp(service: Service, throttle = createAccountThrottle()) {
  const app = new Hono<{Bindings: HttpBindings; Variables: {userId: string}}>()
  const largeBodies = new Map<string, Promise<unknown>>()

  /** Several large uploads at a time would use up the memory. */
  async function queuePerUser<Result>(userId: string, work: () => Promise<Result>) {
    const queued = (largeBodies.get(userId) ?? Promise.resolve()).then(work, work)
    largeBodies.set(userId, queued)
    try {
      return await queued
    } finally {
      if (largeBodies.get(userId) === queued) largeBodies.delete(userId)
    }
  }

  app.use(
    cors({
      // The editor page has the origin "null". It uploads images with a token, without cookies.
      origin: (origin, {req}) =>
        isOwnPage(origin) || (origin === 'null' && NOTE_PAGE_PATH.test(req.path)) ? origin : null,
      allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
      // Without `allowHeaders`, Hono allows the headers that the preflight asks for.
      exposeHeaders: ['x-access-token', 'x-correlation-id', 'x-request-id'],
      maxAge: 600,
    }),
  )
  app.use(async (context, next) => {
    const {method} = context.req
    const path = new URL(context.req.url).pathname
    const headers = Object.fromEntries(context.req.raw.headers)
    const {userId, maxBodyBytes, tooLarge} = service.getBodyLimit({method, path, headers})
    context.set('userId', userId)
    if (method === 'GET') return next()
    const read = () =>
      bodyLimit({maxSize: maxBodyBytes, onError: () => responseOf(tooLarge)})(context, next)
    const readInTurn = () => {
      // Undefined in tests that call the app without a connection.
      const connection = context.env as HttpBindings | undefined
      if (connection) endIfStalled(connection)
      return read()
    }
    const size = headers['transfer-encoding']
      ? maxBodyBytes
      : Number(headers['content-length'] ?? 0)
    return size > LARGE_BODY_BYTES ? queuePerUser(userId, readInTurn) : read()
  })
  app.all('*', async context => {
    const request = context.req.raw
    const url = new URL(request.url)
    let body: unknown
    try {
      body = await bodyOf(context.req)
    } catch {
      return responseOf(toErrorReply(serviceError(400, 'The request can’t be read')))
    }
    const userId = context.get('userId')
    await throttle.waitUntilAllowed(userId)
    try {
      const reply = await throttle.runMetered(userId, () =>
        service.handleAsync({
          method: request.method,
          path: url.pathname,
          query: url.searchParams,
          headers: Object.fromEntries(request.headers),
          body,
        }),
      )
      if (reply.delayMs) await wait(reply.delayMs)
      return responseOf(await throttle.runMetered(userId, () => compressReply(reply, request)))
    } catch (error) {
      if (!(error instanceof ConnectionLost)) throw error
      await wait(error.delayMs)
      const socket: Socket = context.env.incoming.socket
      socket.destroy()
      return RESPONSE_ALREADY_SENT
    }
  })
  // Aborted requests end here, too.
  app.onError(error => {
    logUnlessConnectionReset(error)
    return responseOf({status: 500, body: {message: 'The service failed'}})
  })
  return app
}
