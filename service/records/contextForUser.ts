import {accountLocale, accountTimeZone} from '../accounts/profile'
import {localeOf, timeZoneOf} from '../callerInfo'
import type {ServiceContext} from '../types'

/** Context for background jobs, in the user's locale and time zone. */
export const contextForUser = (context: ServiceContext, userId: string): ServiceContext => ({
  ...context,
  userId,
  timeZone: timeZoneOf(accountTimeZone(context.db, userId)),
  locale: localeOf(accountLocale(context.db, userId)),
})
