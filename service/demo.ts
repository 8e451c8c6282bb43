/** Demo accounts with weeks of records, so that the app can be tried without entering any. */
import {renameSync, rmSync} from 'node:fs'
import {DatabaseSync} from 'node:sqlite'
import {createPasswords} from './accounts/passwords'
import {randomToken} from './accounts/tokens'
import {createService} from './createService'
import {createDemoClock} from './demoLife/clock'
import {type DemoUser, seedDemoAccount, type Request} from './demoLife/seedDemoAccount'
import {serviceModules} from './modules'
import {type NewNotification, notify} from './notifications'
import {addChat, type NewChat} from './records/chats'
import {connectCalendar} from './records/googleCalendar'
import {DAY} from './records/time'
import {runSlowWorkSync} from './slowWork'
import type {ServiceModule, Mail, ServiceLocale, ServiceOptions} from './types'
import {objectOrEmpty, stringOrEmpty} from './payload'

export const demoAccounts: Record<ServiceLocale, {email: string; name: string}> = {
  en: {email: 'demo.en@tandeo.app', name: 'Anna Collins'},
  ru: {email: 'demo@tandeo.app', name: 'Анна Соколова'},
  es: {email: 'demo.es@tandeo.app', name: 'Ana Soler'},
}
export const demoAccount = {...demoAccounts.ru, password: 'tandeo-demo-1'}

/** Routes that exist only while the demo database is created. */
const demoModule: ServiceModule = {
  routes: [
    {
      method: 'POST',
      path: '/demo/notifications',
      handle: context =>
        void notify(context, context.userId, context.request.body as NewNotification),
    },
    {
      method: 'POST',
      path: '/demo/chats',
      handle: context => addChat(context, context.request.body as NewChat),
    },
    {
      method: 'POST',
      path: '/demo/google-calendar',
      handle: context =>
        connectCalendar(
          context,
          context.userId,
          stringOrEmpty(objectOrEmpty(context.request.body).email),
        ),
    },
  ],
}

type DemoOptions = Pick<ServiceOptions, 'databasePath' | 'now' | 'randomBytes' | 'origin'> & {
  locales?: readonly ServiceLocale[]
  timeZone?: string
  password?: string
}

/**
 * Creates a database with one demo account for each locale. Their last weeks are replayed on a separate
 * clock, so that every record has a plausible age.
 */
export function createDemoDatabase({
  databasePath,
  now,
  locales = ['ru'],
  timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone,
  password = demoAccount.password,
  ...options
}: DemoOptions) {
  // Renamed when it is complete, because a start can be interrupted.
  const draftPath = `${databasePath}.new`
  for (const ending of ['', '-wal', '-shm']) rmSync(draftPath + ending, {force: true})
  const clock = createDemoClock(timeZone, now())
  const mails: Mail[] = []
  const service = createService(
    {
      ...options,
      databasePath: draftPath,
      now: clock.now,
      accessTokenLifetimeMs: 60 * DAY,
      onMail: mail => void mails.push(mail),
    },
    [...serviceModules, demoModule],
  )
  for (const locale of locales) seedLocale(locale)
  service.close()
  renameSync(draftPath, databasePath)

  function seedLocale(locale: ServiceLocale) {
    const requestWith =
      (headers: Record<string, string>): Request =>
      <Body>(method: string, path: string, body?: unknown) => {
        const reply = service.handle({
          method,
          path,
          query: new URLSearchParams(),
          headers: {...headers, 'x-locale': locale, 'x-timezone': timeZone},
          body,
        })
        if (reply.status >= 400) {
          throw new Error(`${method} ${path}: ${reply.status} ${JSON.stringify(reply.body)}`)
        }
        return reply.body as Body
      }
    const requestSignedOut = requestWith({})

    function signUp(person: {name: string; email: string; password: string}): DemoUser {
      requestSignedOut('POST', '/auth/register/email', person)
      const link = mails.findLast(({to}) => to === person.email)?.link ?? ''
      const token = URL.parse(link)?.searchParams.get('token')
      const session = requestSignedOut<{accessToken: string; user: {id: string}}>(
        'POST',
        '/auth/confirm/email',
        {token},
      )
      const request = requestWith({authorization: `Bearer ${session.accessToken}`})
      request('PATCH', '/user-settings', {lang: locale, timezone: timeZone})
      return {request, userId: session.user.id}
    }

    const account = demoAccounts[locale]
    clock.goTo(clock.startedAt - 30 * DAY)
    const {request} = signUp({...account, password})
    seedDemoAccount({email: account.email, locale, request, clock}, friend =>
      // Nobody signs in to the accounts of the demo user's friends, so their passwords are random.
      signUp({...friend, password: randomToken(options.randomBytes)}),
    )
    request('POST', '/auth/logout')
  }
}

/** Returns the locales whose demo account still exists and has this password. */
export function findDemoLocales(
  {databasePath, randomBytes}: Pick<ServiceOptions, 'databasePath' | 'randomBytes'>,
  password: string,
) {
  const {verify} = createPasswords({randomBytes})(runSlowWorkSync)
  const db = new DatabaseSync(databasePath, {readOnly: true})
  const findUser = db.prepare('SELECT passwordHash FROM users WHERE email = ?')
  const locales = (Object.keys(demoAccounts) as ServiceLocale[]).filter(locale => {
    const user = findUser.get(demoAccounts[locale].email)
    return user && verify(password, user.passwordHash as string)
  })
  db.close()
  return locales
}
