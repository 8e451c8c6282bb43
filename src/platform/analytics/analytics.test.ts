import {type AnalyticsClient, createAnalytics} from './analytics'

const recorder = () => {
  const calls: unknown[][] = []
  const client = {
    identify: (...args: unknown[]) => void calls.push(['identify', ...args]),
    capture: (...args: unknown[]) => void calls.push(['capture', ...args]),
    screen: (...args: unknown[]) => void calls.push(['screen', ...args]),
    reset: () => void calls.push(['reset']),
  } as unknown as AnalyticsClient
  return {calls, analytics: createAnalytics(client)}
}

test('undefined properties are omitted, and callers can override the default ones', () => {
  const {calls, analytics} = recorder()
  analytics.capture('task created', {platform: 'web', title: undefined, project: null})
  expect(calls).toEqual([
    ['capture', 'task created', {app_surface: 'mobile', platform: 'web', project: null}],
  ])
})

test('a missing user ID isn’t sent', () => {
  const {calls, analytics} = recorder()
  analytics.identify('')
  analytics.identify(undefined)
  expect(calls).toEqual([])
})
