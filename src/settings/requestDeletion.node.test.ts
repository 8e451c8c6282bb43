import {createTestService} from '../../service/testing'
import {createSessionDevice} from '../../testing/sessionDevice'
import {flushPromises} from '../../testing/virtualClock'
import {i18n} from '@/i18n/i18n'
import {requestDeletion} from './requestDeletion'

async function setUp() {
  i18n.setLanguage('en')
  const testService = createTestService()
  const device = createSessionDevice(testService.service)
  const session = await device.start()
  await session.get().loginWithEmail(testService.email, testService.password)
  await flushPromises()
  const ask = async (what: 'account' | 'data') => {
    if (what === 'account') session.get().beginAccountDeletion()
    let outcome = 'under way'
    requestDeletion(what, session.get()).then(
      () => (outcome = 'deleted'),
      (error: Error) => (outcome = error.message),
    )
    await flushPromises()
    return () => outcome
  }
  return {...testService, device, ask}
}

test.each(['account', 'data'] as const)(
  'deleting the %s succeeds if only the response was lost',
  async what => {
    const {control, device, ask} = await setUp()
    control.intercept({method: 'DELETE', path: '/account/**', loses: 'reply'})
    const outcome = await ask(what)
    await device.clock.advance(100)
    expect(outcome()).toBe('deleted')
  },
)

test.each(['account', 'data'] as const)(
  'deleting the %s succeeds if a gateway failed and the retry returns 404',
  async what => {
    const {control, device, ask} = await setUp()
    control.intercept({method: 'DELETE', path: '/account/**', status: 502, page: ''})
    control.intercept({method: 'DELETE', path: '/account/**', status: 404, times: 2})
    const outcome = await ask(what)
    await device.clock.advance(100)
    expect(outcome()).toBe('deleted')
  },
)

test('a deletion may take two minutes, and without any response the outcome is reported as unknown', async () => {
  const {control, device, ask} = await setUp()
  control.intercept({method: 'DELETE', path: '/account/data', delayMs: 120_000})
  const slow = await ask('data')
  await device.clock.advance(120_000)
  expect(slow()).toBe('deleted')

  control.intercept({method: 'DELETE', path: '/account/data', loses: 'request', times: 2})
  const lost = await ask('data')
  await device.clock.advance(100)
  expect(lost()).toContain('can’t tell whether')
})

test('without a connection no deletion is requested, and the error is definite', async () => {
  const {control, ask} = await setUp()
  control.intercept({path: '/users/me', loses: 'request'})
  expect((await ask('data'))()).not.toContain('can’t tell whether')
  expect(control.requests({method: 'DELETE'})).toEqual([])
})

test('a refusal is shown immediately', async () => {
  const {control, ask} = await setUp()
  control.intercept({
    method: 'DELETE',
    path: '/account/data',
    status: 409,
    body: {message: 'You owe us money'},
  })
  expect((await ask('data'))()).toBe('You owe us money')
})
