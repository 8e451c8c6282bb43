import {createTestService} from './testing'

const PASSWORD = 'another password 2'

test('the account ends the session of a lost device, and no stranger’s', () => {
  const phone = createTestService()
  const tablet = phone.signIn(phone.email, 'tablet')
  const stranger = phone.signIn('boris@example.com')
  const sessions = phone.request<{id: string; isCurrent: boolean}[]>('GET', '/auth/sessions')
  expect(sessions).toHaveLength(2)

  const {id} = sessions.find(({isCurrent}) => !isCurrent)!
  expect(stranger.call('DELETE', `/auth/sessions/${id}`).status).toBe(404)
  expect(tablet.call('GET', '/users/me').status).toBe(200)
  phone.request('DELETE', `/auth/sessions/${id}`)
  expect(tablet.call('GET', '/users/me').status).toBe(401)
  expect(phone.request('GET', '/auth/sessions')).toHaveLength(1)
})

test('the mail’s link changes the password once', () => {
  const {call, control, email} = createTestService()
  expect(call('POST', '/auth/password-reset/request', {email: 'nobody@example.com'}).status).toBe(
    204,
  )
  call('POST', '/auth/password-reset/request', {email})
  const [mail] = control.mails({to: email}).slice(-1)
  const token = new URL(mail!.link!).searchParams.get('token')
  const change = (password: string) => call('POST', '/auth/password-reset', {token, password})
  expect(change('short').status).toBe(400)
  expect(change(PASSWORD).status).toBe(200)
  expect(change('yet another 3').status).toBe(400)
  expect(call('POST', '/auth/login/email', {email, password: PASSWORD}).status).toBe(200)
})
