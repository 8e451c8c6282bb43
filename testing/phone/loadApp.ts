import path from 'node:path'
import type {AppStateStatus} from 'react-native'
import {device, getTestEnvironment} from './device'

export const WINDOW = {width: 390, height: 844}

/** The modules of all routes by file name. */
interface RouteModules {
  (file: string): unknown
  keys: () => string[]
}

/** Converts the response to text, because objects from outside the Jest environment have other prototypes. */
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

/** Loads the app with all modules reset, like a new start. */
export function loadApp() {
  jest.resetModules()
  const {createElement} = require('react') as typeof import('react')
  const native = require('react-native') as typeof import('react-native')
  const library =
    require('@testing-library/react-native') as typeof import('@testing-library/react-native')
  Object.assign(globalThis, {fetch: request, WebSocket: getTestEnvironment().WebSocket})
  const window = {...WINDOW, scale: 2.75, fontScale: 1}
  native.Dimensions.set({window, screen: window})
  // Expo Router calls React Native's `Linking` directly.
  native.Linking.getInitialURL = async () => device.initialUrl
  device.appStateListeners.clear()
  native.AppState.currentState = 'active'
  native.AppState.addEventListener = (_type, listener) => {
    const handler = listener as (state: AppStateStatus) => void
    device.appStateListeners.add(handler)
    return {remove: () => device.appStateListeners.delete(handler)}
  }
  native.Alert.alert = (title, _message, buttons = []) =>
    void device.alerts.push({title: title ?? '', buttons})
  const {ExpoRoot} = require('expo-router/build/ExpoRoot') as {
    ExpoRoot: React.ComponentType<{context: unknown}>
  }
  const {requireContext} = require('expo-router/build/testing-library/context-stubs') as {
    requireContext: (folder: string) => RouteModules
  }
  const routes = requireContext(path.resolve('src/routes'))
  return {app: createElement(ExpoRoot, {context: routes}), native, library, routes}
}

/**
 * Loads every screen once, so that Jest compiles it and caches the result. On a busy machine with an empty
 * cache this takes minutes.
 */
export async function compileApp() {
  const {routes} = loadApp()
  routes.keys().forEach(routes)
  const {preloadAllComponents} =
    require('@/ui/lazyComponent') as typeof import('@/ui/lazyComponent')
  await preloadAllComponents(async () => {})
}
