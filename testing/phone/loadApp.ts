import path from 'node:path'
import type {AppStateStatus} from 'react-native'
import {device, getTestEnvironment} from './device'

export const WINDOW = {width: 390, height: 844}

/** What comes back are texts: objects of the service's own world would not be equal to the app's. */
async function request(address: string | URL, {signal, ...init}: RequestInit = {}) {
  const reply = await getTestEnvironment().fetch(String(address), {
    ...init,
    headers: Object.fromEntries(new Headers(init.headers).entries()),
  })
  if (signal?.aborted) throw Object.assign(new Error('Aborted'), {name: 'AbortError'})
  const text = await reply.text()
  return {
    ok: reply.ok,
    status: reply.status,
    headers: new Headers([...reply.headers.entries()]),
    text: async () => text,
    json: async () => JSON.parse(text) as unknown,
  }
}

/** Loads the app as the phone does when it starts: nothing is left of an earlier run. */
export function loadApp() {
  jest.resetModules()
  const {createElement} = require('react') as typeof import('react')
  const native = require('react-native') as typeof import('react-native')
  const library =
    require('@testing-library/react-native') as typeof import('@testing-library/react-native')
  Object.assign(globalThis, {fetch: request, WebSocket: getTestEnvironment().WebSocket})
  const window = {...WINDOW, scale: 2.75, fontScale: 1}
  native.Dimensions.set({window, screen: window})
  // Expo's router asks React Native itself.
  native.Linking.getInitialURL = async () => device.startLink
  device.stateListeners.clear()
  native.AppState.currentState = 'active'
  native.AppState.addEventListener = (_type, listener) => {
    const hear = listener as (state: AppStateStatus) => void
    device.stateListeners.add(hear)
    return {remove: () => device.stateListeners.delete(hear)}
  }
  native.Alert.alert = (title, _message, buttons = []) =>
    void device.alerts.push({title: title ?? '', buttons})
  const {ExpoRoot} = require('expo-router/build/ExpoRoot') as {
    ExpoRoot: React.ComponentType<{context: unknown}>
  }
  const {requireContext} = require('expo-router/build/testing-library/context-stubs') as {
    requireContext: (folder: string) => unknown
  }
  const routes = requireContext(path.resolve('src/routes'))
  return {app: createElement(ExpoRoot, {context: routes}), native, library}
}
