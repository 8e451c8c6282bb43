import {act, render} from '@testing-library/react-native'
import {createRef, type Ref, useImperativeHandle} from 'react'
import type {WebViewProps as NativeProps} from 'react-native-webview'
import type {WebViewHandle} from './types'
import {WebView} from './webView'

const mockNative = {
  props: {} as NativeProps,
  scripts: [] as string[],
  setProps: (props: NativeProps) => void (mockNative.props = props),
}
jest.mock('react-native-webview', () => ({WebView: MockNativeView}))

function MockNativeView({ref, ...props}: NativeProps & {ref: Ref<unknown>}) {
  mockNative.setProps(props)
  useImperativeHandle(ref, () => ({
    injectJavaScript: (script: string) => void mockNative.scripts.push(script),
    requestFocus: () => void mockNative.scripts.push('(focus)'),
  }))
  return null
}

const events: string[] = []
const page = createRef<WebViewHandle>()
const baseUrl = 'https://api.example/'

beforeEach(async () => {
  events.length = 0
  mockNative.scripts.length = 0
  await render(
    <WebView
      ref={page}
      title="Note"
      html="<p>Ours</p>"
      baseUrl={baseUrl}
      background="white"
      onLoadStart={() => events.push('start')}
      onMessage={text => events.push(text)}
      onError={() => events.push('error')}
      onEnded={() => events.push('end')}
      onInput={node => events.push(`input ${node}`)}
    />,
  )
})

type Event = 'onLoadStart' | 'onLoadEnd' | 'onMessage' | 'onLayout' | 'onTouchStart' | 'onBlur'
const emit = (event: Event, data?: string) =>
  act(async () => mockNative.props[event]?.({nativeEvent: {data}, currentTarget: 7} as never))

test('the page has no access to files, and debugging is off', () => {
  const {source, ...props} = mockNative.props
  expect(source).toEqual({html: '<p>Ours</p>', baseUrl})
  // All of these are off by default; debugging then depends on the build.
  const opened = [
    'allowFileAccess',
    'allowFileAccessFromFileURLs',
    'allowUniversalAccessFromFileURLs',
    'allowingReadAccessToURL',
    'geolocationEnabled',
    'javaScriptCanOpenWindowsAutomatically',
    'mixedContentMode',
    'nativeConfig',
    'webviewDebuggingEnabled',
  ].filter(name => props[name as keyof typeof props])
  expect(opened).toEqual([])
  // URLs opened in a new window would skip onShouldStartLoadWithRequest.
  expect(props.setSupportMultipleWindows).toBe(false)
})

test.each([
  'https://evil.example/',
  'http://api.example/',
  `${baseUrl}users/me`,
  'about:blank',
  'blob:https://api.example/1',
  'content://contacts/people',
  'data:text/html,<script>1</script>',
  'file:///data/data/app/databases/kv',
  'intent://scan/#Intent;scheme=zxing;end',
  'javascript:alert(1)',
  'tandeomobile://auth-callback?code=1',
  'tel:112',
])('neither the web view nor the system opens %s', url => {
  const {originWhitelist, onShouldStartLoadWithRequest} = mockNative.props
  // The web view passes URLs that aren't on this list to the system without asking.
  expect(originWhitelist).toEqual(['*'])
  expect(onShouldStartLoadWithRequest!({url} as never)).toBe(false)
})

test('a page that replaces ours receives no messages, and its messages are ignored', async () => {
  await emit('onLoadStart')
  await emit('onLoadEnd')
  await emit('onMessage', 'ready')
  page.current!.send('token')
  expect(mockNative.scripts).toEqual(['window.__tandeoReceive("token"); true'])

  await emit('onLoadStart')
  await emit('onMessage', 'forged')
  page.current!.send('next token')
  expect(mockNative.scripts).toHaveLength(1)
  expect(events).toEqual(['start', 'ready', 'error'])
})

test('onInput receives the native view when it is touched or focused by script', async () => {
  await emit('onLayout')
  await emit('onTouchStart')
  await emit('onBlur')
  page.current!.send('focus', true)
  expect(events).toEqual(['input 7', 'input null', 'input 7'])
  expect(mockNative.scripts).toEqual(['(focus)', 'window.__tandeoReceive("focus"); true'])
})
