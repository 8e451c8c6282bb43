import {useLayoutEffect, useState} from 'react'
import {createStore} from '@/platform/createStore'

/**
 * Passes a value to the sheet's content without delay. The package renders its children later than their
 * parent, so a controlled text field would lose letters. The sheet's title is passed in the same way, since
 * a new background component would take the focus from the field being edited.
 */
export function useLiveValue<Value>(value: Value) {
  const [store] = useState(() => createStore(value))
  useLayoutEffect(() => store.set(value))
  return store
}

export type LiveValue<Value> = ReturnType<typeof useLiveValue<Value>>
