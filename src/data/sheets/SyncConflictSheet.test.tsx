import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {textToContent} from '../model/noteContent'
import type {Note, SyncConflict} from '../types'
import {SyncConflictSheet} from './SyncConflictSheet'

const local = {id: 'n', title: 'Plan', text: 'Canoe'} as Note
const loaded: SyncConflict = {
  kind: 'note',
  entityId: 'n',
  remote: {...local, text: 'Ship'},
  loading: false,
  error: null,
}

afterEach(() => jest.useRealTimers())

test('choices are enabled once the remote version is loaded, and only notes can be copied', async () => {
  const chosen: string[] = []
  const sheet = (conflict: SyncConflict) => (
    <SyncConflictSheet
      conflict={{...conflict, local}}
      isResolving={false}
      onClose={() => {}}
      onRetry={() => {}}
      onKeepLocal={() => chosen.push('mine')}
      onUseRemote={() => chosen.push('cloud')}
      onSaveLocalCopy={() => chosen.push('copy')}
    />
  )
  const pressAll = async () => {
    for (const label of ['Use my version', 'Use the cloud version', 'Keep my copy']) {
      const button = screen.queryByText(label)
      if (button) await fireEvent.press(button)
    }
    return chosen.splice(0)
  }
  jest.useFakeTimers()
  const view = await render(sheet({...loaded, remote: null, loading: true}), {
    wrapper: ScreenFrame,
  })
  await act(async () => jest.advanceTimersByTime(500))
  expect(await pressAll()).toEqual([])
  await view.rerender(sheet(loaded))
  expect(screen.getByText('Ship')).toBeTruthy()
  expect(await pressAll()).toEqual(['mine', 'cloud', 'copy'])
  await view.rerender(sheet({...loaded, kind: 'task'}))
  expect(await pressAll()).toEqual(['mine', 'cloud'])
})

test('the preview of a call shows the written notes, not the transcript', async () => {
  const call = {id: 'n', title: 'Call', kind: 'call', text: 'Hello'} as Note
  const written = (text: string): Note => ({...call, content: textToContent(text)})
  await render(
    <SyncConflictSheet
      conflict={{...loaded, remote: written('Hello. To Ana'), local: written('Hello. To Ben')}}
      isResolving={false}
      onClose={() => {}}
      onRetry={() => {}}
      onKeepLocal={() => {}}
      onUseRemote={() => {}}
      onSaveLocalCopy={() => {}}
    />,
    {wrapper: ScreenFrame},
  )
  screen.getByText(/Ana$/)
  screen.getByText(/Ben$/)
})
