import {act, render, screen} from '@testing-library/react-native'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {EditorWebView} from './EditorWebView'
import type {EditorPage} from './types'

const mockApp = {state: 'active', listener: () => {}}
jest.mock('@/platform/appState', () => ({
  appState: {
    get: () => mockApp.state,
    subscribe(listener: () => void) {
      mockApp.listener = listener
      return () => {}
    },
  },
}))
jest.mock('./sheetKeyboardTarget', () => ({useSheetKeyboardTarget: () => undefined}))

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('a page that the system terminates is reloaded in the foreground, but not in a crash loop', async () => {
  let pages = 0
  let hasFailed = false
  const view = {
    pageKey: 'note',
    background: 'white',
    prepare: async () => `page ${(pages += 1)}`,
    onError: () => void (hasFailed = true),
    onGone() {},
  }
  const page = {view, content: {type: 'doc'}, hasFailed: false} as unknown as EditorPage
  await render(
    <ScreenFrame>
      <EditorWebView page={page} />
    </ScreenFrame>,
  )
  const advance = () => act(async () => jest.advanceTimersByTimeAsync(500))
  const getShownPages = () =>
    screen.container.queryAll(({type}) => type === 'WebView').map(({props}) => props.source.html)
  const terminatePage = () =>
    act(async () =>
      screen.container.queryAll(({type}) => type === 'WebView')[0]!.props.onRenderProcessGone(),
    )
  const setAppState = (state: 'background' | 'active') => {
    mockApp.state = state
    return act(async () => mockApp.listener())
  }

  await advance()
  await setAppState('background')
  await terminatePage()
  await advance()
  expect(getShownPages()).toEqual([])
  await setAppState('active')
  await advance()
  expect(getShownPages()).toEqual(['page 2'])

  await terminatePage()
  await advance()
  expect(getShownPages()).toEqual(['page 2'])
  expect(hasFailed).toBe(true)
})
