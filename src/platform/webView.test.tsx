import {act, render} from '@testing-library/react-native'
import {createRef, type Ref, useImperativeHandle} from 'react'
import type {WebViewProps as NativeProps} from 'react-native-webview'
import type {WebViewHandle} from './types'
import {WebView} from './webView'

const mockNative = {
  props: {} as NativeProps,
  scripts: [] as string[],
  draw: (props: NativeProps) => void (mockNative.props = props),
}
jest.mock('react-native-webview', () => ({WebView: MockNativeView}))

function MockNativeView({ref, ...props}: NativeProps & {ref: Ref<unknown>}) {
  mockNative.draw(props)
  useImperativeHandle(ref, () => ({
    injectJavaScript: (script: string) => void mockNative.scripts.push(script),
    requestFocus: () => void mockNative.scripts.push('(focus)'),
  }))
  return null
}

const told: string[] = []
const page = createRef<WebViewHandle>()
const baseUrl = 'https://api.example/'

beforeEach(async () => {
  told.length = 0
  mockNative.scripts.length = 0
  await render(
    <WebView
      ref={page}
      title="Note"
      html="<p>Ours</p>"
      baseUrl={baseUrl}
      background="white"
      onLoadStart={() => told.push('start')}
      onMessage={text => told.push(text)}
      onError={() => told.push('error')}
      onEnded={() => told.push('end')}
      onInput={node => told.push(`input ${node}`)}
    />,
  )
})

type Event = 'onLoadStart' | 'onLoadEnd' | 'onMessage' | 'onLayout' | 'onTouchStart' | 'onBlur'
const happen = (event: Event, data?: string) =>
  act(async () => mockNative.props[event]?.({nativeEvent: {data}, currentTarget: 7} as never))

test('it shows our page, which gets at no file and nobody can look into', () => {
  const {source, ...props} = mockNative.props
  expect(source).toEqual({html: '<p>Ours</p>', baseUrl})
  // Each is off unless asked for; debugging then follows the build.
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
  // Another window would not ask before it opens an address.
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
])('neither it nor the system opens %s', url => {
  const {originWhitelist, onShouldStartLoadWithRequest} = mockNative.props
  // The system is handed whatever isn't on the list, without a question.
  expect(originWhitelist).toEqual(['*'])
  expect(onShouldStartLoadWithRequest!({url} as never)).toBe(false)
})

test('a page that takes its place all the same learns nothing and says nothing', async () => {
  await happen('onLoadStart')
  await happen('onLoadEnd')
  await happen('onMessage', 'ready')
  page.current!.send('token')
  expect(mockNative.scripts).toEqual(['window.__tandeoReceive("token"); true'])

  await happen('onLoadStart')
  await happen('onMessage', 'forged')
  page.current!.send('next token')
  expect(mockNative.scripts).toHaveLength(1)
  expect(told).toEqual(['start', 'ready', 'error'])
})

test('the sheet learns which view types, however the cursor comes into it', async () => {
  await happen('onLayout')
  await happen('onTouchStart')
  await happen('onBlur')
  page.current!.send('focus', true)
  expect(told).toEqual(['input 7', 'input null', 'input 7'])
  expect(mockNative.scripts).toEqual(['(focus)', 'window.__tandeoReceive("focus"); true'])
})
