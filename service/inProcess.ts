/**
 * A device's network for tests that run the app and the service in one process: `fetch` and a realtime socket
 * without a port, with the test's timers.
 */
import {ConnectionLost} from './serviceError'
import type {Service, ServiceReply} from './types'
import {serializeBody} from './payload'

interface Timers {
  setTimeout(callback: () => void, ms: number): unknown
  clearTimeout(timer: unknown): void
}

type Handler = (...args: unknown[]) => void

const RECONNECT_MS = 1000
const LONGEST_RECONNECT_MS = 10_000

const abortError = () => new DOMException('The request was aborted', 'AbortError')
const networkError = () => new TypeError('Network request failed')

export function createInProcessNetwork(service: Service, timers: Timers) {
  let isOnline = true
  const networkLossHandlers = new Set<() => void>()

  const wait = (ms: number, signal?: AbortSignal | null) =>
    new Promise<void>((resolve, reject) => {
      if (signal?.aborted) return reject(abortError())
      if (ms <= 0) return resolve()
      const stop = () => {
        timers.clearTimeout(timer)
        reject(abortError())
      }
      const timer = timers.setTimeout(() => {
        signal?.removeEventListener('abort', stop)
        resolve()
      }, ms)
      signal?.addEventListener('abort', stop, {once: true})
    })

  async function fetchFromService(
    input: string | URL | Request,
    init?: RequestInit,
  ): Promise<Response> {
    const request = new Request(input, init)
    const hasFile = request.headers.get('Content-Type')?.startsWith('multipart/')
    const text = hasFile ? '' : await request.text()
    const signal = init?.signal ?? (input instanceof Request ? input.signal : undefined)
    if (signal?.aborted) throw abortError()
    if (!isOnline) throw networkError()
    const url = new URL(request.url)
    let reply: ServiceReply
    try {
      reply = service.handle({
        method: request.method,
        path: url.pathname,
        query: url.searchParams,
        headers: Object.fromEntries(request.headers),
        body: text ? JSON.parse(text) : undefined,
      })
    } catch (error) {
      if (!(error instanceof ConnectionLost)) throw error
      await wait(error.delayMs, signal)
      throw networkError()
    }
    await wait(reply.delayMs ?? 0, signal)
    if (!isOnline) throw networkError()
    return new Response(reply.status === 204 ? null : serializeBody(reply), {
      status: reply.status,
      headers: reply.headers,
    })
  }

  /** Behaves like a Socket.IO client: reconnects by itself, and queues messages while disconnected. */
  function openSocket(
    _url: string,
    getAuth: () => Promise<{accessToken: string | null; fingerprint: string}>,
  ) {
    const handlers = new Map<string, Set<Handler>>()
    let connection: ReturnType<Service['connect']> | undefined
    let queue: unknown[][] = []
    let retry: unknown
    let failures = 0
    /** Counts calls of connect and disconnect, so that a stale `getAuth` result is ignored. */
    let attempt = 0

    const callHandlers = (event: string, ...args: unknown[]) => {
      for (const handler of handlers.get(event) ?? []) handler(...args)
    }

    function send([event, ...args]: unknown[]) {
      const last = args.at(-1)
      const acknowledge = typeof last === 'function' ? (last as Handler) : undefined
      try {
        const result = connection!.emit(
          String(event),
          acknowledge === args[0] ? undefined : args[0],
        )
        // Acknowledgements are asynchronous, as in Socket.IO.
        if (acknowledge) void Promise.resolve().then(() => acknowledge(result))
      } catch (error) {
        if (!(error instanceof ConnectionLost)) throw error
      }
    }

    function retryLater() {
      const delay = Math.min(RECONNECT_MS * 2 ** failures, LONGEST_RECONNECT_MS)
      failures += 1
      const current = attempt
      retry = timers.setTimeout(() => {
        if (current === attempt) void connect()
      }, delay)
    }

    function closeConnection(reason: string) {
      if (!connection) return
      connection.disconnect()
      connection = undefined
      callHandlers('disconnect', reason)
    }

    const onNetworkLoss = () => {
      if (!connection) return
      closeConnection('transport close')
      retryLater()
    }

    async function connect() {
      const current = (attempt += 1)
      timers.clearTimeout(retry)
      networkLossHandlers.add(onNetworkLoss)
      const auth = await getAuth()
      if (current !== attempt || connection) return
      try {
        if (!isOnline) throw new Error('websocket error')
        connection = service.connect(
          {accessToken: auth.accessToken ?? '', fingerprint: auth.fingerprint},
          (event, payload) =>
            void Promise.resolve().then(() => connection && callHandlers(event, payload)),
          onNetworkLoss,
        )
      } catch (error) {
        callHandlers('connect_error', error)
        if (current === attempt) retryLater()
        return
      }
      failures = 0
      callHandlers('connect')
      const queued = queue
      queue = []
      for (const message of queued) send(message)
    }

    const socket = {
      get connected() {
        return connection !== undefined
      },
      active: true,
      connect: () => void connect(),
      disconnect() {
        attempt += 1
        timers.clearTimeout(retry)
        networkLossHandlers.delete(onNetworkLoss)
        closeConnection('io client disconnect')
      },
      on(event: string, handler: Handler) {
        handlers.set(event, (handlers.get(event) ?? new Set()).add(handler))
      },
      off(event: string, handler?: Handler) {
        if (handler) handlers.get(event)?.delete(handler)
        else handlers.delete(event)
      },
      removeAllListeners: () => handlers.clear(),
      emit(event: string, ...args: unknown[]) {
        const message = [event, ...args]
        if (connection) send(message)
        else queue.push(message)
      },
    }
    void connect()
    return socket
  }

  return {
    fetch: fetchFromService,
    openSocket,
    /** While offline, every request fails, and sockets disconnect and try to reconnect. */
    setOnline: (value: boolean) => {
      isOnline = value
      if (!isOnline) for (const handleLoss of networkLossHandlers) handleLoss()
    },
  }
}
