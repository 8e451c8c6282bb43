/** The service over HTTP: takes requests apart for the core and sends what it answers. */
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

/** From this size on, what an account sends waits for what it has sent before. */
const LARGE_BODY = 16 * 1024 * 1024

const isJson = (request: HonoRequest) =>
  request.header('content-type')?.startsWith('application/json') === true

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Only what is declared as JSON is read as JSON: a foreign page can't declare that without the
 * browser asking here first.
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

const LONG_TEXT = 32 * 1024

/**
 * A year of occurrences is much the same text again and again, and would keep a newcomer on a train waiting
 * for most of a minute.
 */
async function compressReply(reply: ServiceReply, request: Request): Promise<ServiceReply> {
  const body = serializeBody(reply)
  if (typeof body !== 'string') return reply
  const headers = {'content-type': 'application/json', ...reply.headers}
  const isWanted = /\bgzip\b/.test(request.headers.get('accept-encoding') ?? '')
  if (body.length < LONG_TEXT || !isWanted) return {...reply, body, headers}
  return {...reply, body: await compress(body), headers: {...headers, 'content-encoding': 'gzip'}}
}

export function logUnlessCutOff(error: NodeJS.ErrnoException) {
  if (error.code !== 'ECONNRESET') console.error(error)
}

export function createHttpApp(service: Service, shares = createAccountThrottle()) {
  const app = new Hono<{Bindings: HttpBindings; Variables: {userId: string}}>()
  const largeBodies = new Map<string, Promise<unknown>>()

  /** Several films at a time would take all memory. */
  async function queuePerUser<Result>(userId: string, work: () => Promise<Result>) {
    const mine = (largeBodies.get(userId) ?? Promise.resolve()).then(work, work)
    largeBodies.set(userId, mine)
    try {
      return await mine
    } finally {
      if (largeBodies.get(userId) === mine) largeBodies.delete(userId)
    }
  }

  app.use(
    cors({
      // The page that a note is written in has no origin. It sends its image with a token, and no cookies.
      origin: (origin, {req}) =>
        isOwnPage(origin) || (origin === 'null' && NOTE_PAGE_PATH.test(req.path)) ? origin : null,
      allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
      // Headers that are asked for are allowed.
      exposeHeaders: ['x-access-token', 'x-correlation-id', 'x-request-id'],
      maxAge: 600,
    }),
  )
  app.use(async (context, next) => {
    const {method} = context.req
    const path = new URL(context.req.url).pathname
    const headers = Object.fromEntries(context.req.raw.headers)
    const {userId, largestBody, tooLarge} = service.getBodyLimit({method, path, headers})
    context.set('userId', userId)
    if (method === 'GET') return next()
    const read = () =>
      bodyLimit({maxSize: largestBody, onError: () => responseOf(tooLarge)})(context, next)
    const size = headers['transfer-encoding'] ? largestBody : Number(headers['content-length'] ?? 0)
    return size > LARGE_BODY ? queuePerUser(userId, read) : read()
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
    if (!shares.canRunNow(userId)) await shares.waitUntilAllowed(userId)
    try {
      const reply = await shares.runMetered(userId, () =>
        service.handleAsync({
          method: request.method,
          path: url.pathname,
          query: url.searchParams,
          headers: Object.fromEntries(request.headers),
          body,
        }),
      )
      if (reply.delayMs) await wait(reply.delayMs)
      return responseOf(await shares.runMetered(userId, () => compressReply(reply, request)))
    } catch (error) {
      if (!(error instanceof ConnectionLost)) throw error
      await wait(error.delayMs)
      const socket: Socket = context.env.incoming.socket
      socket.destroy()
      return RESPONSE_ALREADY_SENT
    }
  })
  // Whoever breaks off in the middle hears nothing any more.
  app.onError(error => {
    logUnlessCutOff(error)
    return responseOf({status: 500, body: {message: 'The service failed'}})
  })
  return app
}
