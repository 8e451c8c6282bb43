import {accountFamilies} from './accounts/families'
import {activity} from './activity'
import {feedback} from './feedback'
import {limits} from './limits'
import {media} from './media'
import {notifications} from './notifications'
import {onboarding} from './onboarding'
import {recordFamilies} from './records/families'
import {speech} from './speech/tokens'
import type {Family} from './types'

/** Every family of paths that the service speaks. */
export const families: readonly Family[] = [
  ...accountFamilies,
  limits,
  feedback,
  onboarding,
  notifications,
  activity,
  speech,
  media,
  ...recordFamilies,
]
