interface GuardedRequestInit extends RequestInit {
  /** Leaves a 401 to the caller: the guard starts no refresh for it. */
  preserveSessionOnUnauthorized?: boolean
}

type RequestInput = string | URL | Request
export type RequestFunction = (input: RequestInput, init?: GuardedRequestInit) => Promise<Response>

let guard: RequestFunction | null = null

/**
 * The one function through which the app makes HTTP requests. While a session exists, its guard adds
 * what the service wants to know of the device and refuses a bearer token that is no longer valid.
 */
export const request: RequestFunction = (input, init) => {
  if (guard) return guard(input, init)
  const {preserveSessionOnUnauthorized: _, ...options} = init ?? {}
  return fetch(input, options)
}

/** Returns how to take the guard out again, unless another has taken its place. */
export function installRequestInterceptor(next: RequestFunction): () => void {
  guard = next
  return () => {
    if (guard === next) guard = null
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

/** A signal that aborts with the first of the given ones; `dispose` stops listening to them. */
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
