/** The service in the test's process, with a signed-in account. */
import {createHash} from 'node:crypto'
import {createService} from './createService'
import type {Service, ServiceOptions, ServiceReply} from './types'
import {jsonRoundTrip} from './payload'

export interface TestServiceOptions extends Partial<ServiceOptions> {
  /** Services with the same seed generate the same IDs and tokens. */
  seed?: string
}

export interface TestDevice {
  userId: string
  email: string
  fingerprint: string
  accessToken: string
  deviceSessionToken: string
  /** Sends a request as this device and returns the reply's body. Throws if the request is refused. */
  request: <Body = Record<string, unknown>>(
    method: string,
    path: string,
    body?: unknown,
    headers?: Record<string, string>,
  ) => Body
  /** Sends a request as this device and returns the whole reply, even if the request is refused. */
  call: (
    method: string,
    path: string,
    body?: unknown,
    headers?: Record<string, string>,
  ) => ServiceReply
}

const PASSWORD = 'correct horse 1'

export function createSeededBytes(seed: string) {
  let count = 0
  return (length: number) => {
    const chunks: Buffer[] = []
    for (let size = 0; size < length; size += 32) {
      chunks.push(
        createHash('sha256')
          .update(`${seed}:${(count += 1)}`)
          .digest(),
      )
    }
    return new Uint8Array(Buffer.concat(chunks).subarray(0, length))
  }
}

class RequestRefused extends Error {
  constructor(
    readonly status: number,
    readonly body: unknown,
    call: string,
  ) {
    super(`${call} was answered with ${status}: ${JSON.stringify(body)}`)
    this.name = 'RequestRefused'
  }
}

function callService(
  service: Service,
  method: string,
  path: string,
  body: unknown,
  headers: Record<string, string>,
): ServiceReply {
  const [address = '', query] = path.split('?')
  const reply = service.handle({
    method,
    path: address,
    query: new URLSearchParams(query),
    headers: Object.fromEntries(
      Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]),
    ),
    body: jsonRoundTrip(body),
  })
  return {...reply, body: jsonRoundTrip(reply.body)}
}

export function createTestService({seed = 'test', ...options}: TestServiceOptions = {}) {
  const service = createService({
    databasePath: ':memory:',
    now: Date.now,
    randomBytes: createSeededBytes(seed),
    origin: 'http://service.test',
    hasCheapPasswordHashes: true,
    control: true,
    onError(error) {
      throw error
    },
    ...options,
  })

  function signedIn(email: string, fingerprint: string, reply: ServiceReply): TestDevice {
    const {accessToken, deviceSessionToken, user} = reply.body as {
      accessToken: string
      deviceSessionToken: string
      user: {id: string}
    }
    const call: TestDevice['call'] = (method, path, body, headers = {}) =>
      callService(service, method, path, body, {
        authorization: `Bearer ${accessToken}`,
        'x-fingerprint': fingerprint,
        ...headers,
      })
    return {
      userId: user.id,
      email,
      fingerprint,
      accessToken,
      deviceSessionToken,
      call,
      request<Body>(
        method: string,
        path: string,
        body?: unknown,
        headers?: Record<string, string>,
      ) {
        const answer = call(method, path, body, headers)
        if (answer.status >= 400) {
          throw new RequestRefused(answer.status, answer.body, `${method} ${path}`)
        }
        return answer.body as Body
      },
    }
  }

  /** Signs another device in to the account, and creates the account if necessary. */
  function signIn(email: string, fingerprint = `${email} device`): TestDevice {
    const call = (path: string, body: unknown) =>
      callService(service, 'POST', path, body, {'x-fingerprint': fingerprint})
    const login = call('/auth/login/email', {email, password: PASSWORD})
    if (login.status === 200) return signedIn(email, fingerprint, login)
    call('/auth/register/email', {email, password: PASSWORD, name: email.split('@')[0]})
    const link = service.control!.mails({to: email}).at(-1)!.link!
    const token = new URL(link).searchParams.get('token')
    return signedIn(email, fingerprint, call('/auth/confirm/email', {token}))
  }

  const device = signIn('anna@example.com')
  return {service, control: service.control!, signIn, password: PASSWORD, ...device}
}
