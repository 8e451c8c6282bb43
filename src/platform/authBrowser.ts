import * as WebBrowser from 'expo-web-browser'
import {awaitReturn} from './awaitedReturn'
import type {AuthBrowser} from './types'

export const authBrowser: AuthBrowser = {
  async openAuthSession(url, redirectUrl) {
    awaitReturn(redirectUrl)
    const result = await WebBrowser.openAuthSessionAsync(url, redirectUrl).finally(() =>
      awaitReturn(null),
    )
    if (result.type === 'success') return {type: 'success', url: result.url}
    return {
      type: result.type === 'dismiss' ? 'dismiss' : result.type === 'locked' ? 'locked' : 'cancel',
    }
  },
  completePendingSession() {
    WebBrowser.maybeCompleteAuthSession()
  },
}
