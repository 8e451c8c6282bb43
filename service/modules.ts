import {accountModules} from './accounts/modules'
import {activity} from './activity'
import {feedback} from './feedback'
import {rateLimits} from './rateLimits'
import {media} from './media'
import {notifications} from './notifications'
import {onboarding} from './onboarding'
import {recordModules} from './records/modules'
import {speech} from './speech/tokens'
import type {ServiceModule} from './types'

/** All modules of the service. */
export const serviceModules: readonly ServiceModule[] = [
  ...accountModules,
  rateLimits,
  feedback,
  onboarding,
  notifications,
  activity,
  speech,
  media,
  ...recordModules,
]
