import {accountLocale, accountTimeZone} from '../accounts/profile'
import {localeOf, timeZoneOf} from '../callerInfo'
import type {ServiceContext} from '../types'

/** For what goes on for an account while nobody asks: it speaks its language and lives in its zone. */
export const contextForUser = (tools: ServiceContext, userId: string): ServiceContext => ({
  ...tools,
  userId,
  timeZone: timeZoneOf(accountTimeZone(tools.db, userId)),
  locale: localeOf(accountLocale(tools.db, userId)),
})
