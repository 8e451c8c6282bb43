import {createTestService} from './testing'

function testService() {
  const clock = {now: Date.parse('2026-03-02T09:00:00Z')}
  return {clock, ...createTestService({now: () => clock.now})}
}

describe('signing in', () => {
  test('an address must be confirmed by its mail first, and the mail works once', () => {
    const {call, control} = testService()
    const password = 'another password 2'
    const email = 'Boris@Example.com'
    expect(call('POST', '/auth/register/email', {email, password}).status).toBe(201)
    const login = () => call('POST', '/auth/login/email', {email, password})
    expect(login()).toMatchObject({status: 401, body: {message: expect.stringMatching(/verified/)}})

    const token = new URL(control.mails({to: 'boris@example.com'})[0]!.link!).searchParams.get(
      'token',
    )
    const confirm = () => call('POST', '/auth/confirm/email', {token})
    expect(confirm()).toMatchObject({status: 200, body: {user: {email: 'boris@example.com'}}})
    expect(confirm()).toMatchObject({
      status: 409,
      body: {message: expect.stringMatching(/already/)},
    })
    expect(login().status).toBe(200)
    expect(call('POST', '/auth/login/email', {email, password: 'wrong'}).status).toBe(401)
  })
})
