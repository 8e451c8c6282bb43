/*
 * Follows a form from empty to typed text, through giving the text up, to its unmount, counting
 * how often `open` runs. Only the typed stage holds `open` back and shows an alert.
 */
import {renderHook} from '@testing-library/react-native'
import * as alerts from '@/platform/alerts'
import {afterUnsavedWork} from './afterUnsavedWork'
import {useUnsavedWork} from './useUnsavedWork'

const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})

test('a form with typed text goes only once the user has given it up', async () => {
  let typed = ''
  const open = jest.fn()
  const {unmount} = await renderHook(() => useUnsavedWork(() => typed !== ''))
  afterUnsavedWork(true, open)
  expect(open).toHaveBeenCalledTimes(1)

  typed = 'Half a title'
  afterUnsavedWork(true, open)
  // Two quick taps bring one question.
  afterUnsavedWork(true, open)
  expect(open).toHaveBeenCalledTimes(1)
  expect(showAlert).toHaveBeenCalledTimes(1)
  const [, discard] = showAlert.mock.lastCall![2]!
  // Pressing the alert's second button carries out the held-back `open`, once despite two taps.
  discard!.onPress!()
  expect(open).toHaveBeenCalledTimes(2)

  await unmount()
  // The text is still there, but the unmounted form no longer has a say.
  afterUnsavedWork(true, open)
  expect(open).toHaveBeenCalledTimes(3)
})
