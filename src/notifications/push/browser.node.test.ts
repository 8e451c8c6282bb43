import {endPushNotifications} from './pushRegistration'

jest.mock('@/platform/notifications', () => ({loadNotifications: async () => null}))

test('signing out in a browser doesn’t unregister the phone', async () => {
  const requests: string[] = []
  await endPushNotifications(async path => void requests.push(path), 'anna')
  expect(requests).toEqual([])
})
