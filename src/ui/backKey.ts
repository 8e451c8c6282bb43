import {BackHandler} from 'react-native'
import type {SubscribeToBackKey} from './backHandlerStack'

export const subscribeToBackKey: SubscribeToBackKey = onBack => {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    onBack()
    return true
  })
  return () => subscription.remove()
}

/** Not needed on phones, where the note editor's web view doesn't receive the back key. */
export const pressBackKey = (): boolean => false

/** Not needed on phones, where the back key closes a screen by default. */
export const subscribeToEscapeKey: SubscribeToBackKey = () => () => {}
