interface GuardedRequestInit extends RequestInit {
  /** Set when the caller handles a 401 itself. No token refresh is started. */
  preserveSessionOnUnauthorized?: boolean
}

type RequestInput = string | URL | Request
export type RequestFunction = (input: RequestInput, init?: GuardedRequestInit) => Promise<Response>

let interceptor: RequestFunction | null = null

/**
 * Sends every HTTP request of the app. While a session exists, its interceptor adds device headers and
 * rejects access tokens that are no longer valid.
 */
export const request: RequestFunction = (input, init) => {
  if (interceptor) return interceptor(input, init)
  const {preserveSessionOnUnauthorized: _, ...options} = init ?? {}
  return fetch(input, options)
}

/** Returns a function that removes the interceptor, unless another one has replaced it. */
export function installRequestInterceptor(next: RequestFunction): () => void {
  interceptor = next
  return () => {
    if (interceptor === next) interceptor = null
  }
}

export const getFetchRequestUrl = (input: RequestInput): string =>
  typeof input === 'string' ? input : input instanceof URL ? input.href : input.url

export function mergedHeaders(input: RequestInput, init?: RequestInit): Headers {
  const headers = new Headers(
    typeof input === 'object' && 'headers' in input ? input.headers : undefined,
  )
  new Headers(init?.headers).forEach((value, name) => headers.set(name, value))
  return headers
}

export const getFetchAuthorization = (input: RequestInput, init?: RequestInit): string | null =>
  mergedHeaders(input, init).get('Authorization')

/** Returns a signal that aborts when any of the given ones does. `dispose` removes its listeners. */
export function combineAbortSignals(signals: readonly (AbortSignal | null | undefined)[]): {
  signal: AbortSignal
  dispose: () => void
} {
  const controller = new AbortController()
  const abort = () => controller.abort()
  for (const signal of signals) {
    if (!signal) continue
    if (signal.aborted) {
      abort()
      break
    }
    signal.addEventListener('abort', abort, {once: true})
  }
  return {
    signal: controller.signal,
    dispose: () => signals.forEach(signal => signal?.removeEventListener('abort', abort)),
  }
}

export const abortError = (message: string): Error =>
  Object.assign(new Error(message), {name: 'AbortError'})
