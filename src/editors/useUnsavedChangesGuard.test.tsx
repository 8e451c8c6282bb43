/*
 * Takes one guard through its life: nothing typed, text typed, discarding confirmed, form
 * unmounted. The callback reads `typed` when it is called, so assigning the variable is enough.
 */
import {renderHook} from '@testing-library/react-native'
import * as alerts from '@/platform/alerts'
import {confirmUnsavedChangesThen} from './confirmUnsavedChangesThen'
import {useUnsavedChangesGuard} from './useUnsavedChangesGuard'

const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})

test('a form with unsaved changes closes only after confirmation', async () => {
  let typed = ''
  const open = jest.fn()
  const {unmount} = await renderHook(() => useUnsavedChangesGuard(() => typed !== ''))
  confirmUnsavedChangesThen(true, open)
  expect(open).toHaveBeenCalledTimes(1)

  typed = 'Half a title'
  confirmUnsavedChangesThen(true, open)
  // A double tap shows only one alert.
  confirmUnsavedChangesThen(true, open)
  expect(open).toHaveBeenCalledTimes(1)
  expect(showAlert).toHaveBeenCalledTimes(1)
  // The alert's third argument holds its buttons; pressing the second one runs the `open` that was
  // held back.
  const [, discard] = showAlert.mock.lastCall![2]!
  discard!.onPress!()
  expect(open).toHaveBeenCalledTimes(2)

  await unmount()
  // `typed` still has text, so only the unmount can let this through.
  confirmUnsavedChangesThen(true, open)
  expect(open).toHaveBeenCalledTimes(3)
})
