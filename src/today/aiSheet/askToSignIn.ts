import {showAlert} from '@/platform/alerts'
import {todayAiCopy} from '../aiCopy'

/** The AI works only for somebody who is signed in. */
export const askToSignIn = (message: string, startLogin: () => void) =>
  showAlert(todayAiCopy.auth.needSignInTitle, message, [
    {text: todayAiCopy.auth.later, style: 'cancel'},
    {text: todayAiCopy.auth.signIn, onPress: startLogin},
  ])
