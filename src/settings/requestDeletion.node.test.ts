import {createTestService} from '../../service/testing'
import {createSessionDevice} from '../../testing/sessionDevice'
import {flushPromises} from '../../testing/virtualClock'
import {i18n} from '@/i18n/i18n'
import {requestDeletion} from './requestDeletion'

async function setUp() {
  i18n.setLanguage('en')
  const world = createTestService()
  const device = createSessionDevice(world.service)
  const session = await device.start()
  await session.get().loginWithEmail(world.email, world.password)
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
  return {...world, device, ask}
}

test.each(['account', 'data'] as const)(
  'deleting the %s counts as done when only the answer got lost',
  async what => {
    const {control, device, ask} = await setUp()
    control.intercept({method: 'DELETE', path: '/account/**', loses: 'reply'})
    const outcome = await ask(what)
    await device.clock.advance(100)
    expect(outcome()).toBe('deleted')
  },
)

test.each(['account', 'data'] as const)(
  'the %s is deleted when a gateway failed and nothing is left at the second try',
  async what => {
    const {control, device, ask} = await setUp()
    control.intercept({method: 'DELETE', path: '/account/**', status: 502, page: ''})
    control.intercept({method: 'DELETE', path: '/account/**', status: 404, times: 2})
    const outcome = await ask(what)
    await device.clock.advance(100)
    expect(outcome()).toBe('deleted')
  },
)

test('a deletion that takes two minutes is waited for, and one without any answer isn’t called failed', async () => {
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

test('without a connection nothing is asked for, and the failure is certain', async () => {
  const {control, ask} = await setUp()
  control.intercept({path: '/users/me', loses: 'request'})
  expect((await ask('data'))()).not.toContain('can’t tell whether')
  expect(control.requests({method: 'DELETE'})).toEqual([])
})

test('a refusal is told at once', async () => {
  const {control, ask} = await setUp()
  control.intercept({
    method: 'DELETE',
    path: '/account/data',
    status: 409,
    body: {message: 'You owe us money'},
  })
  expect((await ask('data'))()).toBe('You owe us money')
})
