/** The service over HTTP: takes requests apart for the core and sends what it answers. */
import {randomUUID} from 'node:crypto'
import type {Socket} from 'node:net'
import {hostname, networkInterfaces} from 'node:os'
import {Hono, type HonoRequest} from 'hono'
import {bodyLimit} from 'hono/body-limit'
import {cors} from 'hono/cors'
import {RESPONSE_ALREADY_SENT} from '@hono/node-server/utils/response'
import type {HttpBindings} from '@hono/node-server'
import {ConnectionLost} from './failure'
import {isThisMachine} from './surroundings'
import type {Service, ServiceReply, UploadedFile} from './types'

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

/** A note may hold megabytes, a recording more. */
const LARGEST_BODY = 256 * 1024 * 1024

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Only what is declared as JSON is read as JSON: a foreign page can't declare that without the
 * browser asking here first.
 */
async function bodyOf(request: HonoRequest): Promise<unknown> {
  const type = request.header('content-type') ?? ''
  if (type.startsWith('application/json')) {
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

function responseOf({status, body, headers = {}}: ServiceReply) {
  const type = headers['content-type']
  const content =
    body === undefined ? null : type && typeof body === 'string' ? body : JSON.stringify(body)
  return new Response(content, {
    status: content === null && status === 200 ? 204 : status,
    headers: {'x-request-id': randomUUID(), 'content-type': 'application/json', ...headers},
  })
}

export function createHttpApp(service: Service) {
  const app = new Hono<{Bindings: HttpBindings}>()
  app.use(
    cors({
      origin: origin => (isOwnPage(origin) ? origin : null),
      allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
      // Headers that are asked for are allowed.
      exposeHeaders: ['x-access-token', 'x-correlation-id', 'x-request-id'],
      maxAge: 600,
    }),
  )
  app.use(
    bodyLimit({
      maxSize: LARGEST_BODY,
      onError: () => responseOf({status: 413, body: {message: 'The request is too large'}}),
    }),
  )
  app.all('*', async context => {
    const request = context.req.raw
    const url = new URL(request.url)
    let body: unknown
    try {
      body = await bodyOf(context.req)
    } catch {
      return responseOf({status: 400, body: {message: 'The request can’t be read'}})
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
