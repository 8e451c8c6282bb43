import type {ServiceModule} from '../types'
import {accountLinking} from './linking'
import {profile} from './profile'
import {providerSignIn} from './providers'
import {registration} from './registration'
import {security} from './security'
import {accounts} from './sessions'

/** Accounts: registration, sign-in, sessions and profiles. */
export const accountModules: readonly ServiceModule[] = [
  accounts,
  registration,
  profile,
  security,
  providerSignIn,
  accountLinking,
]
