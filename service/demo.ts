/** The account that a newcomer finds ready to sign in to. */
import type {Mail, Service} from './types'

export const demoAccount = {
  email: 'demo@tandeo.example',
  password: 'tandeo-demo-1',
  name: 'Анна Соколова',
}

type Request = (method: string, path: string, body?: unknown) => unknown

/**
 * Makes the account at the first start, with its first choices made, and hands `fill` what it needs to
 * give it a life. `mails` holds the mails that the service has sent since it was started.
 */
export function ensureDemoAccount(
  service: Service,
  mails: readonly Mail[],
  fill: (request: Request) => void = () => {},
) {
  const requestWith =
    (headers: Record<string, string>): Request =>
    (method, path, body) => {
      const [address = '', query] = path.split('?')
      const reply = service.handle({
        method,
        path: address,
        query: new URLSearchParams(query),
        headers: {...headers, 'x-locale': 'ru', 'x-timezone': timezone},
        body,
      })
      if (reply.status >= 400) {
        throw new Error(`${method} ${path}: ${reply.status} ${JSON.stringify(reply.body)}`)
      }
      return reply.body
    }
  const timezone = Intl.DateTimeFormat().resolvedOptions().timeZone
  const publicRequest = requestWith({})

  try {
    publicRequest('POST', '/auth/register/email', demoAccount)
  } catch {
    // It was made at an earlier start.
    return
  }
  const link = mails.findLast(({to}) => to === demoAccount.email)?.link ?? ''
  const token = URL.parse(link)?.searchParams.get('token')
  const session = publicRequest('POST', '/auth/confirm/email', {token}) as {accessToken: string}
  const request = requestWith({authorization: `Bearer ${session.accessToken}`})
  request('PATCH', '/user-settings', {lang: 'ru', timezone})
  request('PATCH', '/users/me', {aiProcessingEnabled: true})
  for (const [step, status] of [
    ['notifications', 'skipped'],
    ['biometrics', 'skipped'],
    ['pin', 'skipped'],
    ['training', 'self_guided'],
  ]) {
    request('PATCH', '/onboarding/first-entry', {version: 1, step, status})
  }
  fill(request)
  request('POST', '/auth/logout')
}
