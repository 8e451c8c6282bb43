import {getAccountRegion} from '../accounts/profile'
import type {ServiceContext} from '../types'

/** Context for background jobs, in the user's locale and time zone. */
export const contextForUser = (context: ServiceContext, userId: string): ServiceContext => ({
  ...context,
  userId,
  ...getAccountRegion(context.db, userId),
})
