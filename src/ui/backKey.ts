import {BackHandler} from 'react-native'
import type {SubscribeToBackKey} from './backHandlerStack'

export const subscribeToBackKey: SubscribeToBackKey = onBack => {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    onBack()
    return true
  })
  return () => subscription.remove()
}

/** A page in the app can't press the phone's own key. */
export const pressBackKey = (): boolean => false

/** A phone's back key leaves a page by itself. */
export const subscribeToEscapeKey: SubscribeToBackKey = () => () => {}
