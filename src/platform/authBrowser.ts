import * as WebBrowser from 'expo-web-browser'
import {setPendingAuthRedirect} from './pendingAuthRedirect'
import type {AuthBrowser} from './types'

export const authBrowser: AuthBrowser = {
  async openAuthSession(url, redirectUrl) {
    setPendingAuthRedirect(redirectUrl)
    const result = await WebBrowser.openAuthSessionAsync(url, redirectUrl).finally(() =>
      setPendingAuthRedirect(null),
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
