import {getAccountLocale, getAccountTimeZone} from '../accounts/profile'
import {parseLocale, parseTimeZone} from '../callerInfo'
import type {ServiceContext} from '../types'

/** Context for background jobs, in the user's locale and time zone. */
export const contextForUser = (context: ServiceContext, userId: string): ServiceContext => ({
  ...context,
  userId,
  timeZone: parseTimeZone(getAccountTimeZone(context.db, userId)),
  locale: parseLocale(getAccountLocale(context.db, userId)),
})
