import {showAlert} from '@/platform/alerts'
import {todayAiCopy} from '../aiCopy'

/** Asks a signed-out user to sign in, which AI features require. */
export const askToSignIn = (message: string, startLogin: () => void) =>
  showAlert(todayAiCopy.auth.needSignInTitle, message, [
    {text: todayAiCopy.auth.later, style: 'cancel'},
    {text: todayAiCopy.auth.signIn, onPress: startLogin},
  ])
