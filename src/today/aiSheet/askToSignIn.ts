import {showAlert} from '@/platform/alerts'
import {todayCopy} from '../copy'

/** The AI works only for somebody who is signed in. */
export const askToSignIn = (message: string, startLogin: () => void) =>
  showAlert(todayCopy.auth.needSignInTitle, message, [
    {text: todayCopy.auth.later, style: 'cancel'},
    {text: todayCopy.auth.signIn, onPress: startLogin},
  ])
