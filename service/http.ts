/** The service over HTTP: takes requests apart for the core and sends what it answers. */
import {randomUUID} from 'node:crypto'
import type {Socket} from 'node:net'
import {hostname, networkInterfaces} from 'node:os'
import {Hono, type HonoRequest} from 'hono'
import {bodyLimit} from 'hono/body-limit'
import {cors} from 'hono/cors'
import {RESPONSE_ALREADY_SENT} from '@hono/node-server/utils/response'
import type {HttpBindings} from '@hono/node-server'
import {ConnectionLost, failure, refusalReply} from './failure'
import {isThisMachine} from './surroundings'
import type {Service, ServiceReply, UploadedFile} from './types'
import {contentOf} from './wire'

const hostOf = (url: string) => URL.parse(url)?.hostname

/** Pages of this machine, under whichever of its names and addresses. */
function isOwnPage(origin: string) {
  const host = hostOf(origin)
  if (host === undefined) return false
  const addresses = Object.values(networkInterfaces()).flatMap(list => list ?? [])
  return (
    isThisMachine(host) ||
    host === hostname() ||
    addresses.some(({address}) => host === address || host === `[${address}]`)
  )
}

const NOTE_PAGE_PATH = /^\/(notes\/image|media\/[^/]+)$/

const MEGABYTE = 1024 * 1024

const atMost = (maxSize: number) =>
  bodyLimit({
    maxSize,
    onError: () => responseOf(refusalReply(failure(413, 'The request is too large'))),
  })

/** A long note takes some megabytes, a film of a meeting hundreds. */
const [limitFields, limitFiles] = [atMost(16 * MEGABYTE), atMost(512 * MEGABYTE)]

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
  const fields: Record<string, unknown> = await request.parseBody()
  for (const [name, value] of Object.entries(fields)) {
    if (value instanceof File) {
      const bytes = new Uint8Array(await value.arrayBuffer())
      fields[name] = {name: value.name, type: value.type, bytes} satisfies UploadedFile
    }
  }
  return fields
}

function responseOf(reply: ServiceReply) {
  const {status, headers} = reply
  const content = contentOf(reply)
  return new Response(content, {
    status: content === null && status === 200 ? 204 : status,
    headers: {'x-request-id': randomUUID(), 'content-type': 'application/json', ...headers},
  })
}

export function createHttpApp(service: Service) {
  const app = new Hono<{Bindings: HttpBindings}>()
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
  app.use((context, next) => (isJson(context.req) ? limitFields : limitFiles)(context, next))
  app.all('*', async context => {
    const request = context.req.raw
    const url = new URL(request.url)
    let body: unknown
    try {
      body = await bodyOf(context.req)
    } catch {
      return responseOf(refusalReply(failure(400, 'The request can’t be read')))
    }
    try {
      const reply = service.handle({
        method: request.method,
        path: url.pathname,
        query: url.searchParams,
        headers: Object.fromEntries(request.headers),
        body,
      })
      if (reply.delayMs) await wait(reply.delayMs)
      return responseOf(reply)
    } catch (error) {
      if (!(error instanceof ConnectionLost)) throw error
      await wait(error.delayMs)
      const socket: Socket = context.env.incoming.socket
      socket.destroy()
      return RESPONSE_ALREADY_SENT
    }
  })
  return app
}
