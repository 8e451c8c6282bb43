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

test('a page that the system ends begins anew when somebody looks, but not again and again', async () => {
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
  const pass = () => act(async () => jest.advanceTimersByTimeAsync(500))
  const shown = () =>
    screen.container.queryAll(({type}) => type === 'WebView').map(({props}) => props.source.html)
  const end = () =>
    act(async () =>
      screen.container.queryAll(({type}) => type === 'WebView')[0]!.props.onRenderProcessGone(),
    )
  const turn = (state: 'background' | 'active') => {
    mockApp.state = state
    return act(async () => mockApp.listener())
  }

  await pass()
  await turn('background')
  await end()
  await pass()
  expect(shown()).toEqual([])
  await turn('active')
  await pass()
  expect(shown()).toEqual(['page 2'])

  await end()
  await pass()
  expect(shown()).toEqual(['page 2'])
  expect(hasFailed).toBe(true)
})
