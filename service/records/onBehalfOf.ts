import {accountLocale, accountTimeZone} from '../accounts/profile'
import {localeOf, timeZoneOf} from '../surroundings'
import type {Tools} from '../types'

/** For what goes on for an account while nobody asks: it speaks its language and lives in its zone. */
export const onBehalfOf = (tools: Tools, userId: string): Tools => ({
  ...tools,
  userId,
  timeZone: timeZoneOf(accountTimeZone(tools.db, userId)),
  locale: localeOf(accountLocale(tools.db, userId)),
})
