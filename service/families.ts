import {accounts} from './accounts'
import {activity} from './activity'
import {media} from './media'
import {feedback} from './feedback'
import {limits} from './limits'
import {linking} from './linking'
import {notifications} from './notifications'
import {onboarding} from './onboarding'
import {profile} from './profile'
import {providerSignIn} from './providers'
import {recordFamilies} from './records/families'
import {registration} from './registration'
import {security} from './security'
import {speech} from './speech/tokens'
import type {Family} from './types'

/** Every family of paths that the service speaks. */
export const families: readonly Family[] = [
  accounts,
  registration,
  limits,
  profile,
  security,
  providerSignIn,
  linking,
  feedback,
  onboarding,
  notifications,
  activity,
  speech,
  media,
  ...recordFamilies,
]
