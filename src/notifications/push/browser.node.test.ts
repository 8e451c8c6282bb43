import {endPushNotifications} from './pushRegistration'

jest.mock('@/platform/notifications', () => ({loadNotifications: async () => null}))

test('signing out in a browser leaves the phone its notifications', async () => {
  const requests: string[] = []
  await endPushNotifications(async path => void requests.push(path), 'anna')
  expect(requests).toEqual([])
})
